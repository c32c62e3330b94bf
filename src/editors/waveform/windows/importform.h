#pragma once

#include "editors/waveform/core/sampleimport.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace waveform {

// How the values of a sampled file become levels.
class TImportForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TImportForm(QWidget *parent);

    ImportSettings settings() const;

private:
    void import();

    QComboBox *m_sign, *m_mode;
    QLineEdit *m_scale;
};

} // namespace waveform
