#pragma once

#include "chamber/core/controller.h"
#include "chamber/core/stepped/settings.h"
#include "widgets/windows/dialog.h"

#include <QTabWidget>

namespace chamber {

class TTrevikEVcontrollerForm;

// The window behind "Config" for types 63 and 64: their settings and what their driver says. It lives as long
// as the program and collects the driver's lines while it is closed.
class SteppedForm : public widgets::Dialog
{
    Q_OBJECT

public:
    SteppedForm(stepped::Type type, Controller &controller, QWidget *parent);

protected:
    // Its title becomes a part of the window's.
    void addPage(QWidget *page, const QString &title) { m_tabs->addTab(page, title); }
    void showEvent(QShowEvent *event) override;

private:
    void showTitle();

    stepped::Type m_type;
    QTabWidget *m_tabs;
    class SettingsPage *m_settings;
};

class TType63Form final : public SteppedForm
{
    Q_OBJECT

public:
    TType63Form(Controller &controller, QWidget *parent) : SteppedForm(stepped::Tcp, controller, parent) {}
};

class TType64Form final : public SteppedForm
{
    Q_OBJECT

public:
    TType64Form(Controller &controller, QWidget *parent);
};

void addTcpControls(TTrevikEVcontrollerForm &form);
void addSerialControls(TTrevikEVcontrollerForm &form);

} // namespace chamber
