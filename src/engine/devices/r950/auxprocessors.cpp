/*
 * Carries the requests to the R950 auxiliary boards and starts the passes that program them. A
 * single TProgramR950Ctrl, made by ProgramAuxBoards, holds the settings, the socket and the
 * programming thread. Its beginPass gathers what a pass needs in plan and runs ProgramThem on that
 * thread, whose results come back to the UI thread through onUi. The readings and adjust functions
 * go through fetch on the caller's thread and share the AuxLink with the pass. Calibrations saved
 * in the file are read again by plan, so that a board gets its own back after programming.
 */
#include "engine/devices/r950/auxprocessors.h"

#include "engine/api/devices.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/state/shared.h"
#include "engine/devices/r950/events.h"
#include "engine/devices/r950/neutralvalues.h"
#include "engine/devices/r950/programming.h"
#include "engine/link/polling/waiting.h"
#include "formats/datafile/thermistors.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/texts/numbers.h"
#include "platform/time/clock.h"
#include "records/devices/auxiliary.h"
#include "records/devices/r950.h"
#include "records/system.h"

#include <QDeadlineTimer>
#include <QObject>
#include <set>

namespace engine::devices {
namespace {

using records::ETHERCONFIG_STRUCT_T;

constexpr int auxProcessorsPlace = 1280;
constexpr int programmedByEngine = 6, programmedByLoader = 7; // system types
constexpr quint32 boardNetwork = 0xC0A87F00;                  // 192.168.127.0
constexpr char boardLoader[] = "C:\\Trevik\\BoardLoader.exe";

struct Settings {
    quint8 FirstIPAddress = 0;
    quint8 NumOfBoards = 0;
    quint16 ProgrammingDestPort = 0;

    // First address 40 and board 2 give 192.168.127.42. The sum is cut to a byte, so a number past
    // 255 would wrap; beginPass starts no pass for such settings.
    quint32 addressOf(int board) const { return boardNetwork | quint8(FirstIPAddress + board); }
};

// Completes the keys in System.ini.
Settings readSettings()
{
    constexpr QStringView section = u"Hardware_Configuration", addressKey = u"R950_Processor_Board_Address",
                          countKey = u"R950_Processor_Boards", portKey = u"R950_Processor_Board_Port";
    constexpr int unreadableAddress = 45, defaultPort = 16388;
    const QString path = base::systemFile(u"System.ini");
    const auto stored = platform::IniFile::load(path);
    platform::IniFile ini = stored.value_or(platform::IniFile());

    const QString lastPart = ini.readString(section, addressKey, "192.168.127.40").section(u'.', -1);
    const Settings settings{quint8(platform::parseInt(lastPart).value_or(unreadableAddress)),
                            quint8(ini.readInt(section, countKey, 1)),
                            quint16(ini.readInt(section, portKey, defaultPort))};
    ini.writeString(section, addressKey, platform::addressText(settings.addressOf(0)));
    ini.writeInt(section, portKey, settings.ProgrammingDestPort);
    ini.writeInt(section, countKey, settings.NumOfBoards);
    // Saves only when a key was added or changed. If the file could not be loaded, and_then skips
    // the save and hands the error to guarded, so that a file with other settings isn't replaced
    // by one with these three keys.
    if (!stored || ini.toBytes() != stored->toBytes())
        base::guarded(auxProcessorsPlace,
                      [&] { return stored.and_then([&](auto &) { return ini.save(path); }); });
    return settings;
}

bool hasImage(const char *name)
{
    return platform::fileExists(base::shared().paths.TrevikPath + u'\\' + name);
}

QString configPath()
{
    return base::systemFile(u"R950EtherConfig.cfg");
}

// The file has a record for each board, up to the last that was calibrated. Zeros are none.
Result<std::vector<ETHERCONFIG_STRUCT_T>> storedCalibrations()
{
    // A missing file is no error, only an empty list. Other read failures are passed on, so that
    // SaveAuxEtherConfig doesn't write over records it could not read.
    if (platform::isMissing(configPath()))
        return {};
    return platform::readFile(configPath()).map([](const QByteArray &bytes) {
        // The division drops an incomplete record at the end of the file.
        std::vector<ETHERCONFIG_STRUCT_T> boards(std::size_t(bytes.size()) / sizeof(ETHERCONFIG_STRUCT_T));
        std::memcpy(boards.data(), bytes.constData(), boards.size() * sizeof(ETHERCONFIG_STRUCT_T));
        return boards;
    });
}

bool isCalibration(const ETHERCONFIG_STRUCT_T &config)
{
    return std::ranges::any_of(platform::bytesOf(config), [](char byte) { return byte != 0; });
}

// Lives on the UI thread, where its queued handlers run. The order of the members matters:
// m_thread comes last and is destroyed first, which asks the pass to stop and waits for it while
// link and m_uiContext still exist.
class TProgramR950Ctrl
{
public:
    explicit TProgramR950Ctrl(platform::UdpSocket socket) : link(std::move(socket)) {}

    void beginPass();
    bool isBusy() const { return m_isBusy; }

    const Settings settings = readSettings();
    AuxLink link;
    std::map<int, QDeadlineTimer> late; // by board, until when its last reply may still come

private:
    ProgrammingPass plan();
    void reportOnce(const QString &sentence);

    // A handler for the programming thread that does its work on the UI thread.
    auto onUi(auto work)
    {
        // The values are copied, since the programming thread goes on before the UI thread gets to
        // them. Calls still queued when m_uiContext is destroyed are dropped, so none of them
        // reaches a programmer that is gone.
        return [this, work](auto... values) {
            QMetaObject::invokeMethod(
                &m_uiContext, [=] { work(values...); }, Qt::QueuedConnection);
        };
    }

    QObject m_uiContext;
    std::set<QString> m_reported; // the next pass is likely to fail in the same way
    // Set on the thread that calls beginPass and cleared on the programming thread.
    std::atomic<bool> m_isBusy = false;
    std::jthread m_thread;
};

void TProgramR950Ctrl::beginPass()
{
    // A pass needs the auxiliary image, at least one channel image, and a board loader that isn't
    // running. The last address must fit in a byte: from 250 on, 6 boards end at 255 and are
    // accepted, 7 would end at 256.
    if (m_isBusy || std::ranges::none_of(r950ChannelImages, hasImage) || !hasImage(r950AuxImage)
        || platform::InstanceLock::isHeld(records::boardLoaderLock)
        || settings.FirstIPAddress + settings.NumOfBoards - 1 > std::numeric_limits<quint8>::max())
        return;
    // Set before the thread starts, or a second call could begin another pass. The capture runs
    // plan here, on the calling thread, so the pass works on a copy of the settings and
    // calibrations. Assigning m_thread joins the thread of the pass before, which has nothing left
    // to do once it has cleared the flag.
    m_isBusy = true;
    m_thread = std::jthread([this, pass = plan()](const std::stop_token &stop) {
        ProgramThem(link, pass, stop);
        m_isBusy = false;
    });
}

ProgrammingPass TProgramR950Ctrl::plan()
{
    ProgrammingPass pass{.port = settings.ProgrammingDestPort,
                         .imageFolder = base::shared().paths.TrevikPath};
    for (int board = 0; board < settings.NumOfBoards; ++board)
        pass.addresses.push_back(settings.addressOf(board));
    // A calibration file that can't be read is reported, but the boards are still programmed,
    // without getting a calibration back.
    const auto stored = storedCalibrations();
    if (!stored)
        reportOnce(stored.error());
    for (int board = 0; stored && board < std::min<int>(settings.NumOfBoards, int(stored->size())); ++board) {
        // A record of zeros is left out, or the pass would send the zeros to the board as its
        // calibration.
        if (const ETHERCONFIG_STRUCT_T &config = (*stored)[std::size_t(board)]; isCalibration(config))
            pass.calibrations[settings.addressOf(board)] = config;
    }

    // With handOver set, ProgramThem programs nothing itself and calls it for the first board that
    // answers from its boot loader.
    if (base::settings().SystemType == programmedByLoader && platform::programExists(boardLoader)) {
        pass.handOver = onUi([this] {
            if (const auto started = platform::startProgram(boardLoader, {"program"}); !started)
                reportOnce(started.error());
        });
    }
    pass.showStatus = onUi(engine::link::ShowStatusText);
    pass.failed = onUi([this](const QString &sentence) { reportOnce(sentence); });
    pass.programmed = onUi([this](quint32 address) {
        // After a success the same failure is news again, so it may be reported once more.
        m_reported.clear();
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = ProcessorEvent::Programmed,
                              .P1 = quint8(address)});
    });
    return pass;
}

void TProgramR950Ctrl::reportOnce(const QString &sentence)
{
    if (m_reported.insert(sentence).second)
        base::reportFailure(auxProcessorsPlace, sentence);
}

struct State {
    const records::TThermoConfig thermistors = formats::LoadAuxThermistorTable();
    std::shared_ptr<TProgramR950Ctrl> programmer; // also held by a request that polls while it waits
    bool hasTriedToOpen = false;
};
constinit UnitOf<State> state;

void makeProgrammer()
{
    // Opening the socket is tried again at each ProgramAuxBoards until it succeeds, but its
    // failure and the missing images are told of only the first time.
    const bool isFirstTry = !std::exchange(state->hasTriedToOpen, true);
    if (isFirstTry && std::ranges::none_of(r950ChannelImages, hasImage))
        base::ReportSysEvent(
            {.SysEventType = base::EventType::Normal, .SysEventID = ProcessorEvent::NoImages});
    if (auto socket = platform::UdpSocket::open({.port = AuxLink::listeningPort}))
        state->programmer = std::make_shared<TProgramR950Ctrl>(std::move(*socket));
    else if (isFirstTry)
        base::reportFailure(auxProcessorsPlace, "The processor boards can't be heard. " + socket.error());
}

// The common path of the requests to a board. It returns false without a programmer or an answer,
// and then leaves the record alone.
template<typename Record, typename Ask>
bool fetch(int board, Record &record, Ask &&ask)
{
    constexpr std::chrono::milliseconds latestReply(300);
    const auto programmer = state->programmer;
    if (!programmer)
        return false;
    const auto keepPolling = [] {
        link::pollDueBoards();
        return true;
    };
    // Nothing tells a reply that comes late from the one to the next request.
    while (!programmer->late[board].hasExpired() && keepPolling())
        platform::sleepMs(1);
    const std::optional<Record> reply =
        ask(programmer->link, programmer->settings.addressOf(board), keepPolling);
    // If a reading gets no answer in its 50 ms, the next request to this board first waits until
    // 300 ms from now have passed, and the late reply is then dropped before sending.
    if (!reply)
        programmer->late[board] = QDeadlineTimer(latestReply);
    record = reply.value_or(record);
    return reply.has_value();
}

} // namespace

Unit &auxProcessorsUnit()
{
    return state;
}

void ProgramAuxBoards()
{
    if (!platform::isOneOf(+base::settings().SystemType, programmedByEngine, programmedByLoader))
        return;
    if (!state->programmer)
        makeProgrammer();
    if (state->programmer)
        state->programmer->beginPass();
    // Also without a programmer: the requests then fail, and the boards stay on the waiting list
    // for a later call.
    returnKeptAuxAdjusts();
}

bool areAuxBoardsBeingProgrammed()
{
    return state->programmer && state->programmer->isBusy();
}

void FreeAuxBoardProgrammer()
{
    // Unless a request still holds the programmer, this stops a running pass and blocks until its
    // thread has ended.
    state->programmer.reset();
}

bool GetAuxPICReadings(int BoardNum, records::ETHERDATA_STRUCT_T &readings)
{
    return fetch(BoardNum, readings, std::mem_fn(&AuxLink::readings));
}

bool GetAuxPICAdjust(int BoardNum, ETHERCONFIG_STRUCT_T &config)
{
    return fetch(BoardNum, config, std::mem_fn(&AuxLink::readCalibration));
}

bool SetAuxPICAdjust(int BoardNum, ETHERCONFIG_STRUCT_T &config)
{
    // fetch writes to config only after the exchange is over, so the same object can serve as the
    // values sent and the place for the reply.
    return fetch(BoardNum, config, [&](AuxLink &link, quint32 address, const AuxLink::Meanwhile &meanwhile) {
        return link.writeCalibration(address, config, meanwhile);
    });
}

bool SaveAuxEtherConfig(int BoardNum, const ETHERCONFIG_STRUCT_T &config)
{
    return BoardNum >= 0 && state->programmer && base::guarded(auxProcessorsPlace, [&] {
               return storedCalibrations().and_then([&](std::vector<ETHERCONFIG_STRUCT_T> boards) {
                   // Never shortens the list. Saving board 3 to a file of two records makes four,
                   // and the zeros in the record for board 2 mean that it has no calibration.
                   boards.resize(std::max(boards.size(), std::size_t(BoardNum) + 1));
                   boards[std::size_t(BoardNum)] = config;
                   return platform::replaceFile(configPath(), std::as_bytes(std::span(boards)));
               });
           });
}

bool LoadAuxEtherConfig(int BoardNum, ETHERCONFIG_STRUCT_T &config)
{
    return BoardNum >= 0 && state->programmer && base::guarded(auxProcessorsPlace, [&] {
               return storedCalibrations().map([&](const std::vector<ETHERCONFIG_STRUCT_T> &boards) {
                   const auto board = std::size_t(BoardNum);
                   // A board past the end of the file loads as zeros, and the answer is still
                   // true.
                   config = board < boards.size() ? boards[board] : ETHERCONFIG_STRUCT_T{};
               });
           });
}

std::optional<float> AuxThermistorTemp(int panel, int input, int raw)
{
    // The inputs are counted through the panels from 1: input 0 of panel 0 is 1, and input 0 of
    // panel 1 follows the last input of panel 0.
    const int index = panel * records::auxInputsPerPanel + input + 1;
    return formats::r950Temperature(state->thermistors, index, quint16(raw));
}

extern "C" void ShowR950AuxDetails()
{
    base::ShowSafeMessage(
        "The debug program for the R950 auxiliary boards is not part of this installation.");
}

} // namespace engine::devices
