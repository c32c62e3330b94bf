#pragma once

#include <QString>

namespace formation {

// What the tester and the UPS report.
enum class AlarmSource { Tester = 1, ResetBoard = 2, PowerFail = 3, LostController = 5, Power = 10 };
enum TesterAlarm { TesterRunsAlready = 1, TesterStarted = 2 };
enum PowerAlarm { OnBatteries = 3, PowerRestored = 4 };

QString alarmText(qint64 source, qint64 code); // empty for one that the shell doesn't know

} // namespace formation
