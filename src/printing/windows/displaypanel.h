#pragma once

#include "printing/windows/panelstyle.h"

#include <QPointer>
#include <QWidget>

namespace printing {

// A message and a progress bar in the middle of one of the program's windows.
class TMWDisplayPanel : public PanelStyle
{
public:
    static constexpr char ValueName[] = "(TDisplayPanel)";

    TMWDisplayPanel() = default;
    ~TMWDisplayPanel() { ClosePanel(); }
    Q_DISABLE_COPY_MOVE(TMWDisplayPanel)

    int ProgressMin = 0;
    int ProgressMax = 100;
    int ProgressInc = 1;

    void Assign(const TMWDisplayPanel &other); // all but the message
    bool SetRunTimeProperties();               // in the editor; whether it was accepted

    // Without a parent on the program's main window. It stays hidden until its first message.
    void ShowPanel(QWidget *parent);
    void ClosePanel();
    bool isShown() const { return m_panel && !m_panel->isHidden(); }
    void showMessage(const QString &message);   // in a panel of fitting size
    void changeMessage(const QString &message); // in the panel as it is

    int ProgressPosition() const { return m_position; }
    void setPosition(int position); // one outside the limits is ignored
    void advance(int steps);

private:
    class Panel;

    const QString &message() const { return m_message.isEmpty() ? DisplayMessage : m_message; }
    void paint(QPainter &painter, const QRect &area) const;
    int paintBar(QPainter &painter, QSize room) const;
    void repaint();

    QPointer<QWidget> m_panel;
    QString m_message;
    int m_position = 0;
};

} // namespace printing
