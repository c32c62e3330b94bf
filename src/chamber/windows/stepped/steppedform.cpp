#include "chamber/windows/stepped/steppedform.h"

#include "chamber/windows/controllerform.h"
#include "chamber/windows/stepped/activitiespage.h"
#include "chamber/windows/stepped/chartspage.h"
#include "chamber/windows/stepped/settingspage.h"

namespace chamber {

SteppedForm::SteppedForm(stepped::Type type, Controller &controller, QWidget *parent)
    : Dialog(QString("Type%1Form").arg(int(type)), QString("EVType%1 | Activities").arg(int(type)), parent),
      m_type(type),
      m_tabs(new QTabWidget),
      m_settings(new SettingsPage(type, controller.host()))
{
    m_tabs->setObjectName("TabHost");
    add(m_tabs, 1);
    addPage(m_settings, "Settings");
    addPage(new ActivitiesPage(type, controller.host()), "Activities");
    connect(m_settings, &SettingsPage::saved, this, &QDialog::accept);
    connect(m_tabs, &QTabWidget::currentChanged, this, &SteppedForm::showTitle);
    showTitle();
}

void SteppedForm::showEvent(QShowEvent *event)
{
    if (!event->spontaneous()) {
        m_settings->load();
        m_tabs->setCurrentIndex(0);
    }
    Dialog::showEvent(event);
}

void SteppedForm::showTitle()
{
    setWindowTitle(QString("EVType%1 | %2").arg(int(m_type)).arg(m_tabs->tabText(m_tabs->currentIndex())));
}

TType64Form::TType64Form(Controller &controller, QWidget *parent)
    : SteppedForm(stepped::Serial, controller, parent)
{
    addPage(new ChartsPage(controller), "Charts");
}

void addTcpControls(TTrevikEVcontrollerForm &form)
{
    form.setConfig([window = new TType63Form(form.controller(), &form)] { runModal(*window); });
}

void addSerialControls(TTrevikEVcontrollerForm &form)
{
    form.setConfig([window = new TType64Form(form.controller(), &form)] { runModal(*window); });
}

} // namespace chamber
