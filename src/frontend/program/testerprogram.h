#pragma once

#include "platform/processes/instancelock.h"
#include "platform/processes/programversion.h"

#include <memory>

namespace frontend {

class MainStatus;
class Splash;

// The tester program from its first step to its end. The engine is attached for as long as it lives.
class TesterProgram
{
public:
    explicit TesterProgram(platform::ProgramVersion version);
    ~TesterProgram();
    Q_DISABLE_COPY_MOVE(TesterProgram)

    // Brings everything up and switches the main timer on. False when the program has to end; the operator
    // has then been told all that there is to tell.
    bool startUp();
    // Until the shutdown.
    void run();

    MainStatus &window() { return *m_window; }

private:
    bool loadEngine();
    bool lockSystem();
    bool claimInstance();
    bool loadConfiguration();
    bool connectEngine();
    void restoreChannels();
    void openMainWindow();
    void finishStart();
    void progress(int percent, const QString &caption);

    platform::ProgramVersion m_version;
    std::optional<platform::InstanceLock> m_instance, m_system, m_adapter;
    std::unique_ptr<Splash> m_splash;
    std::unique_ptr<MainStatus> m_window;
    bool m_lostPower = false;
};

} // namespace frontend
