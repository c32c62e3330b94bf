#pragma once

#include "records/forward.h"
#include "widgets/windows/dialog.h"

class QLabel;
class QLineEdit;

namespace widgets {
class Form;
}

namespace engine::devices::fra {

// A box that only shows a value, as the next row of the form.
QLineEdit *addReading(widgets::Form &form, const QString &name, const QString &label);
QString clockText(double seconds); // "hh:mm:ss"

// The boxes from "Frequency (Hz)" to "AC current (mA)" that every analyzer's window has.
class PointFields
{
public:
    explicit PointFields(widgets::Form &form, bool captionsHaveUnits = true);

    void show(const records::TFRADataPoint &point, QStringView frequencyMask = u"0.0000");
    void showFrequency(double hertz, QStringView mask = u"0.0000");
    void clear();

private:
    QLineEdit *FreqEdit, *ZrEdit, *ZiEdit, *MagEdit, *PhaseEdit, *ACVEdit, *ACIEdit;
};

// The window of an in-house analyzer. Its driver fills the boxes.
class AnalyzerWindow : public widgets::Dialog
{
public:
    AnalyzerWindow(const QString &name, const QString &title);

    void showState(const QString &text, const QColor &ground = {});
    // With replies the lime lamp changes its place on each call; without, both are red.
    void blink(bool hasReplies);

    QLineEdit *IRangeEdit, *ACVCmdEdit, *VSenseGainEdit;
    QLineEdit *TestTimeEdit, *OCPEdit, *StepTimeEdit, *CurrentEdit, *CommentEdit;
    std::optional<PointFields> point;

private:
    QLineEdit *StateEdit;
    std::array<QLabel *, 2> m_lamps;
    std::size_t m_litLamp = 0;
};

} // namespace engine::devices::fra
