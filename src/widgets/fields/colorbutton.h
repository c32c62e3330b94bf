#pragma once

#include <QPushButton>

#include <optional>

namespace widgets {

// In the desktop's dialog. Nothing when it is cancelled.
std::optional<QColor> chooseColor(const QColor &proposal, QWidget *parent);

// Shows a colour on its face, and lets the operator choose another in the desktop's dialog.
class ColorButton : public QPushButton
{
    Q_OBJECT

public:
    ColorButton(const QString &name, const QColor &color);

    QColor color() const { return m_color; }
    void setColor(const QColor &color);
    quint32 storedValue() const; // red in the low byte

Q_SIGNALS:
    void colorChosen(const QColor &color);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();

    QColor m_color;
};

} // namespace widgets
