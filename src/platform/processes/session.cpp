#include "platform/processes/session.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSocketNotifier>
#include <QTimer>

#include <X11/SM/SMlib.h> // last, since its macros have common names

namespace platform {
namespace {

Q_LOGGING_CATEGORY(lcSession, "trevik.session")

struct Refusal {
    QPointer<QObject> owner;
    std::function<bool()> applies;
    std::function<void()> answer;
};

struct Session {
    std::vector<Refusal> refusals;
    std::vector<Refusal> waiting; // for this program's turn to ask
};

Session &session()
{
    static auto *instance = new Session;
    return *instance;
}

void refuse(SmcConn manager, SmPointer)
{
    SmcInteractDone(manager, True);
    SmcSaveYourselfDone(manager, False);
    for (const Refusal &refusal : std::exchange(session().waiting, {})) {
        if (refusal.owner) // later, or the session manager's next message would wait for the operator
            QTimer::singleShot(0, refusal.owner, refusal.answer);
    }
}

void answerSessionEnd(SmcConn manager, SmPointer, int, Bool ends, int interaction, Bool)
{
    session().waiting.clear();
    if (ends && interaction != SmInteractStyleNone) // or nobody may be asked
        std::ranges::copy_if(session().refusals, std::back_inserter(session().waiting),
                             [](const Refusal &refusal) { return refusal.owner && refusal.applies(); });
    if (session().waiting.empty() || !SmcInteractRequest(manager, SmDialogError, refuse, nullptr))
        SmcSaveYourselfDone(manager, True);
}

void goesOn(SmcConn manager, SmPointer) // since another program has refused
{
    if (!std::exchange(session().waiting, {}).empty())
        SmcSaveYourselfDone(manager, True);
}

void quit(SmcConn, SmPointer)
{
    QCoreApplication::postEvent(qApp, new QEvent(QEvent::Quit));
}

SmcConn connectToManager()
{
    IceSetIOErrorHandler([](IceConn) {}); // or a crash of the manager would end the program
    SmcCallbacks calls{.save_yourself = {answerSessionEnd, nullptr},
                       .die = {quit, nullptr},
                       .save_complete = {[](SmcConn, SmPointer) {}, nullptr},
                       .shutdown_cancelled = {goesOn, nullptr}};
    char *id = nullptr, error[256] = "";
    const SmcConn manager = SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor,
                                              SmcSaveYourselfProcMask | SmcDieProcMask
                                                  | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask,
                                              &calls, nullptr, &id, sizeof error, error);
    std::free(id);
    if (!manager)
        qCWarning(lcSession) << "The desktop can't ask before it ends the session:" << error;
    return manager;
}

void describeProgram(SmcConn manager)
{
    const auto set = [&](const char *name, const char *type, QByteArray value) {
        SmPropValue content{int(value.size()), value.data()};
        SmProp property{const_cast<char *>(name), const_cast<char *>(type), 1, &content};
        SmProp *properties = &property;
        SmcSetProperties(manager, 1, &properties);
    };
    const QByteArray program = QCoreApplication::applicationFilePath().toLocal8Bit();
    set(SmProgram, SmARRAY8, program);
    set(SmCloneCommand, SmLISTofARRAY8, program);
    set(SmRestartCommand, SmLISTofARRAY8, program);
    set(SmUserID, SmARRAY8, qgetenv("USER"));
    // The desktop would start it without the environment that it had, such as TREVIK_HOME.
    set(SmRestartStyleHint, SmCARD8, QByteArray(1, SmRestartNever));
}

} // namespace

void joinSession()
{
    if (qEnvironmentVariableIsEmpty("SESSION_MANAGER"))
        return;
    const SmcConn manager = connectToManager();
    if (!manager)
        return;
    describeProgram(manager);
    const IceConn connection = SmcGetIceConnection(manager);
    auto *messages = new QSocketNotifier(IceConnectionNumber(connection), QSocketNotifier::Read, qApp);
    QObject::connect(messages, &QSocketNotifier::activated, messages, [=] {
        if (IceProcessMessages(connection, nullptr, nullptr) != IceProcessMessagesSuccess)
            messages->setEnabled(false); // the session manager has crashed
    });
}

void refuseLogouts(QObject &owner, std::function<bool()> refuses, std::function<void()> answer)
{
    session().refusals.push_back({&owner, std::move(refuses), std::move(answer)});
    // With it goes what `refuses` holds, such as a lock that keeps other programs silent.
    QObject::connect(&owner, &QObject::destroyed, [](const QObject *gone) {
        std::erase_if(session().refusals, [=](const Refusal &refusal) {
            return !refusal.owner || refusal.owner == gone; // which a window still is at this moment
        });
    });
}

} // namespace platform
