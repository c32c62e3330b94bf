#pragma once

#include "engine/calibration/windows/fields.h"
#include "metrology/uncertainty.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

class QLabel;

namespace engine::calibration {

// As they were typed. They last as long as the engine.
struct UncertaintyEntries {
    struct OfRange {
        QString value;
        int unit = 1; // uV
    };
    std::array<OfRange, 5> meter;
    QString shuntOhms, shuntPpm;

    Result<metrology::TFMrange> FetchMeterCalUncValues() const;
    Result<double> FetchShuntUncPPM() const;
};

// Collects the uncertainties of the equipment, and leads on to the verification window.
class TUncertaintyForm final : public widgets::Dialog
{
public:
    enum Focus { Anywhere, MissingValues, ShuntValue, ShuntUncertainty };

    TUncertaintyForm(int VerChan, UncertaintyEntries &entries, QWidget *parent);

    void ask(Focus focus = Anywhere);
    const UncertaintyEntries &entries() const { return m_entries; }

    bool isVerifying() const { return m_verification.isVisible(); }
    void closeWithVerification();

private:
    Field *entry(const QString &name, QString &text);
    void presetLaboratory();
    void proceed();

    int m_channel;
    UncertaintyEntries &m_entries;
    QLabel *m_note;
    std::vector<Field *> m_meter;
    Field *m_shuntOhms, *m_shuntPpm;
    widgets::WindowSlot m_verification;
};

} // namespace engine::calibration
