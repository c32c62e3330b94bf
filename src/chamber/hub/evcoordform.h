#pragma once

#include <QMainWindow>
#include <QTimer>

namespace chamber {

// Starts the chamber controllers one after the other, each with its number, and leaves those alone that run.
class TEVCoordForm : public QMainWindow
{
public:
    // `tester` is what the controllers are told to serve, "TG" or "NG".
    TEVCoordForm(QString tester, int controllerCount);

    std::function<void()> startedAll = [] {};

private:
    void AddInstance();

    QString m_tester;
    int m_controllerCount;
    int EVInstCount = 0; // controllers seen to so far
    QString m_problem;
    QTimer m_next;
};

} // namespace chamber
