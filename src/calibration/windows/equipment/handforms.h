#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QComboBox;
class QPlainTextEdit;
class QSpinBox;

namespace widgets {
class NumberField;
}

// Windows that switch the automatic equipment by hand, and list what was sent.
namespace calibration {

class HandForm : public widgets::Dialog
{
    Q_OBJECT

public:
    HandForm(const QString &name, const QString &title, Session &session, QWidget *parent);
    ~HandForm() override;

protected:
    // Below what a window has added itself.
    void addList(std::function<void(const QString &)> &sent);
    // Tells of a failure, and goes on with `next` otherwise.
    Done report(std::function<void()> next = {});
    bool isBusy() const { return !m_steps.isIdle(); }
    // Tells when a run needs the equipment as it is.
    bool maySwitch() const;

    Session &m_session;
    Sequence m_steps;

private:
    std::function<void(const QString &)> *m_sent = nullptr;
    QPlainTextEdit *m_list = nullptr;
};

// "Auto Calibrator"
class TTestCal final : public HandForm
{
    Q_OBJECT

public:
    TTestCal(Session &session, QWidget *parent);
    ~TTestCal() override;

private:
    void execute();

    QComboBox *m_connection;
    QSpinBox *m_position;
    widgets::NumberField *m_volts;
    QCheckBox *m_sources;
};

// The modular auto-calibrator
class TAutoCalNewForm final : public HandForm
{
    Q_OBJECT

public:
    TAutoCalNewForm(Session &session, QWidget *parent);
};

class TAutoVSourceForm final : public HandForm
{
    Q_OBJECT

public:
    TAutoVSourceForm(Session &session, QWidget *parent);

private:
    void set(double volts);
};

} // namespace calibration
