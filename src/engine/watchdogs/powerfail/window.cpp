#include "engine/watchdogs/powerfail/window.h"

#include "widgets/fields/controls.h"

#include <QVBoxLayout>

namespace engine::watchdogs {
namespace {

using namespace widgets;

QString warning()
{
    const QString rule(71, u'-');
    return QStringList{"!!!!!!! WARNING !!!!!!!",
                       "A power failure has been detected",
                       "Power has failed at the UPS or a power supply",
                       "*******Trouble Shooting tips  *******",
                       rule,
                       "Power Detect LED's - Problem",
                       "ALL GREEN - Input power to UPS/FAN",
                       "ALL OUT   - Output power from UPS",
                       "GREEN AND / OR RED - RED shows bad power supply",
                       rule,
                       "If power is restored before the 'Time before suspend' ",
                       "reaches 0 then testing will resume uninterrupted. ",
                       "Otherwise all channels will be shutdown.",
                       "After shutdown if power is restored before 'Present Time'",
                       "reaches 'Restart time limit' all channels will be automatically",
                       "resumed. Otherwise the tester will resume but the",
                       "channels must be manually restarted."}
        .join(u'\n');
}

QLabel *panel(const QString &name, const QString &text, bool bold)
{
    QLabel *made = label(name, text);
    setEmphasis(*made, 16, bold);
    setColors(*made, Qt::black, Qt::white);
    made->setAlignment(Qt::AlignCenter);
    made->setMargin(6);
    return made;
}

} // namespace

TPowerFailForm::TPowerFailForm(std::function<void()> exitProgram)
    : Dialog("PowerFailForm", "Power failure"),
      m_lines{panel("Edit1", {}, false), panel("Edit2", {}, false), panel("Edit3", {}, false)},
      m_exit(button("ExitBtn", "Exit program", std::move(exitProgram)))
{
    makeAlarmWindow(*this);
    setWindowFlag(Qt::FramelessWindowHint);
    setWindowState(Qt::WindowFullScreen);
    setColors(*this, Qt::white, Qt::red);
    setColors(*m_exit, Qt::black, Qt::white);

    QWidget *middle = column({stretch, panel("Memo", warning(), true), m_lines[0], m_lines[1], m_lines[2],
                              row({stretch, m_exit, stretch}), stretch});
    add(row({stretch, middle, stretch}));
}

void TPowerFailForm::display(const PowerFailView &view)
{
    m_lines[0]->setText(view.presentTime);
    m_lines[1]->setText(view.stateLine);
    m_lines[2]->setText(view.limitLine);
    m_exit->setVisible(view.offersExit);
}

} // namespace engine::watchdogs
