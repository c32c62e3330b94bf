#pragma once

#include "calibration/core/auxiliary/auxinputs.h"

#include <QTimer>

namespace calibration {

// Keeps one panel switched on and asks its board for the inputs, while somebody looks at them. A board that
// wants its firmware gets it.
class AuxReader
{
public:
    struct Listener {
        std::function<void(const Answer &)> read;     // also without an answer
        std::function<void(const QString &)> changed; // the status for the operator
    };
    AuxReader(Commands &commands, const Tester &tester, Listener listener);

    void select(AuxPanel panel);
    void setReading(bool wanted);

private:
    int address() const { return m_tester.settings.ChanContBrd + m_panel.board; }
    void poll();
    void take(const Answer &answer);
    void loadFirmware();

    Commands &m_commands;
    const Tester &m_tester;
    Listener m_listener;
    AuxPanel m_panel;
    bool m_isReading = false;
    QTimer m_timer;
};

} // namespace calibration
