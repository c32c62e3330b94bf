/*
 * Declares the dialog for the look of a display panel and the function that runs it on a caller's
 * style. The dialog changes a copy, and the function hands that over after acceptance.
 */
#pragma once

#include "printing/windows/panelstyle.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QLineEdit;
class QMenu;

namespace widgets {
class NumberField;
}

namespace printing {

// Whether the operator accepted; only then is the panel changed.
bool EditDisplayPanel(PanelStyle *panel);

class TPanelEditForm : public widgets::Dialog
{
public:
    explicit TPanelEditForm(const PanelStyle &style, QWidget *parent = nullptr);

    // Refers into the form, so copy it before the form is destroyed.
    const PanelStyle &edited() const { return m_style; }

private:
    QWidget *colorFields();
    // `color`, like `bevel` below, must be a member of m_style, since the handlers keep the
    // reference.
    QWidget *colorField(const QString &name, TColor &color);
    QWidget *sizeFields();
    widgets::NumberField *numberField(const QString &name, int value);
    void addBevelMenu(QMenu &menu, const QString &title, TBevelCut &bevel);
    void chooseFont();
    void takeFields();
    bool checkNumbers();
    void layOutSample();
    void resizeEvent(QResizeEvent *event) override;

    // The sample and the handlers refer to this object directly.
    PanelStyle m_style;
    QLineEdit *m_message;
    widgets::NumberField *m_minWidth;
    widgets::NumberField *m_minHeight;
    widgets::NumberField *m_bevelWidth;
    QCheckBox *m_progress;
    QCheckBox *m_percent;
    QWidget *m_sample;
};

} // namespace printing
