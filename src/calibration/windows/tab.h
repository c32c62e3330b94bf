#pragma once

#include "calibration/core/session.h"

#include <QWidget>

namespace calibration {

// A page of the main window.
class Tab : public QWidget
{
    Q_OBJECT

public:
    Tab(const QString &name, Session &session) : m_session(session) { setObjectName(name); }

    Session &session() const { return m_session; }

    // Between its controls and session().settings.
    virtual void showSettings() {}
    virtual void storeSettings() {}

    // The settings or the operator's privileges have changed elsewhere.
    virtual void refresh() {}

    virtual void enter() {}
    // Whether the operator may go to another tab. The program can be closed all the same.
    virtual bool mayLeave() { return true; }
    // Asks about what was typed here and not stored, before another tab takes its place or the program
    // closes.
    virtual bool mayDropEntries() { return true; }
    virtual void leave() {}
    // Switches off what the operator drives here by hand.
    virtual void stopByHand() {}
    // Before the program closes: what the operator has changed here and not saved. False keeps it open.
    virtual bool offerToSave() { return true; }

Q_SIGNALS:
    // For the status bar, whose panels count from 0.
    void statusChanged(int panel, const QString &text);
    void saveWanted(); // of all settings

private:
    Session &m_session;
};

// In their order. A page that can't be used yet has no maker.
struct TabEntry {
    const char *title;
    Tab *(*make)(Session &);
};
std::span<const TabEntry> tabEntries();

} // namespace calibration
