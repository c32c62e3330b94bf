/*
 * Takes the windows' calls on the UI thread and passes them as work to the supervision, files and
 * grading threads, so the supervisor is used on the supervision's thread only. Answers and events
 * come back through toUi(), which drops them once the system is gone. The windows read a copy of
 * the state, which publish() hands over from the supervision and takePublished() puts in place on
 * the UI thread. Each thread gets its own copy of the settings by a post, so these need no lock.
 * open() must post the making of the supervisor before any command can follow, and the destructor
 * ends the threads in a fixed order.
 */
#include "formation/core/formationsystem.h"

#include "formation/core/files/channellists.h"
#include "formation/core/files/combining.h"
#include "formation/core/files/startnotes.h"
#include "formation/core/files/trayfiles.h"
#include "formation/core/layoutrules.h"
#include "formation/core/results/unprocessed.h"
#include "formation/core/supervision/layouts.h"
#include "formation/core/supervision/supervisor.h"
#include "formation/core/threads/workthread.h"
#include "platform/time/datetime.h"
#include "platform/uithread.h"
#include "records/status.h"

#include <future>

namespace formation {
namespace {

using namespace std::chrono_literals;

// Combines the channels as the layout wants it and reads what the tester then has.
Result<std::vector<ChannelConfig>> configure(const TShellSettings &settings,
                                             const formats::TSystemLayout &layout,
                                             const std::vector<ChannelRange> &kept)
{
    // The reading comes second because it has to see the new combination. When combining fails it
    // is skipped and that error is returned.
    return SetCombConfig(settings.SystemPath, layout, settings.MaxChannels, kept).and_then([&] {
        return ReadTesterConfig(settings);
    });
}

// A damaged layout doesn't tell which channels charge the cells of a tray that runs.
std::vector<ChannelRange> keptChannels(const TShellSettings &settings, const formats::TSystemLayout &layout)
{
    // highestChannel() is 0 for a layout without any location in use, so an empty layout counts as
    // damaged too.
    const bool isSound =
        highestChannel(layout) > 0
        && formats::CheckSystemLayout(layout, settings.SystemPath, formats::LayoutCheck::Stored) == 0;
    if (!isSound && hasActiveTrays(settings.SystemPath))
        return {{1, settings.MaxChannels + 1}};
    return channelsInUse(settings, layout);
}

void readMarks(const QString &systemFolder, SystemState &state)
{
    // The first entry spells out its pair type, from which the two braced entries after it get
    // theirs. Each file name goes with the member of Cell that its channels set.
    for (const auto &[file, mark] : {std::pair(QString(badChannelsFile), &Cell::MarkBad),
                                     {clearedChannelsFile, &Cell::StateCleared},
                                     {suspendedChannelsFile, &Cell::SuspendedAlone}}) {
        for (const int channel : readChannelList(systemFolder + file)) {
            // The files may name channels this system doesn't have. With 256 channels there are
            // 257 cells, so 1 to 256 pass, while 0 and 257 are ignored.
            if (channel >= 1 && channel < std::ssize(state.cells))
                state.cells[size_t(channel)].*mark = true;
        }
    }
}

} // namespace

// The order of the members matters: `settings` comes before those that are initialized from it,
// and each work thread comes after what its function uses, so that it is made later and destroyed
// earlier.
struct FormationSystem::Parts {
    Parts(const TShellSettings &shellSettings, FormationEvents listeners, TesterLink link)
        : settings(shellSettings), events(std::move(listeners)), tester(std::move(link))
    {}

    // For as long as the windows are there.
    void toUi(std::function<void()> work) const
    {
        // The queued call holds only a weak pointer. If it runs after Parts is gone the pointer
        // has expired, and the work, which usually captures a raw `this`, is skipped.
        platform::postToUi([isAlive = std::weak_ptr(alive), work = std::move(work)] {
            if (isAlive.lock())
                work();
        });
    }

    template<typename... Arguments>
    std::function<void(Arguments...)>
    event(std::function<void(Arguments...)> FormationEvents::*listener) const
    {
        // The arguments are copied into the queued call, since the caller's own are gone by the
        // time it runs. A listener that was not set is passed over, because calling an empty
        // std::function throws.
        return [this, listener](Arguments... arguments) {
            toUi([=, this] {
                if (events.*listener)
                    (events.*listener)(arguments...);
            });
        };
    }

    SupervisionPorts ports()
    {
        return {.publish = [this](const SystemState &now) { publish(now); },
                .log = logger(),
                .contactsMove = event(&FormationEvents::contactsMove),
                .outputSent = event(&FormationEvents::outputSent),
                .toFiles = [this](std::function<void()> work) { files.post(std::move(work)); },
                .toSupervision = [this](std::function<void()> work) { supervision.post(std::move(work)); }};
    }

    // A window may keep the UI thread for long; it then gets the last state only.
    void publish(const SystemState &now)
    {
        // Posts only when nothing was waiting; otherwise the waiting state is just replaced. Three
        // states published while the UI thread is busy give one call, which finds the third.
        const std::scoped_lock lock(publishing);
        if (!std::exchange(published, now))
            toUi([this] { takePublished(); });
    }

    void takePublished()
    {
        {
            // The lock ends before the listener is called, so a slow window can't hold up the
            // supervision in publish(). `published` is never empty here, as each posted call
            // belongs to one filling of it and nothing else empties it.
            const std::scoped_lock lock(publishing);
            state = *std::exchange(published, std::nullopt);
        }
        if (events.updated)
            events.updated();
    }

    void log(const QString &text) const
    {
        if (events.logged)
            events.logged(text);
    }

    std::function<void(const QString &)> logger() // for any thread
    {
        return [this](const QString &text) { toUi([this, text] { log(text); }); };
    }

    // `work` gets the supervisor on its own thread.
    void supervise(std::function<void(Supervisor &)> work)
    {
        // Dereferences the supervisor unchecked. That relies on open() having posted its making
        // before anybody can get hold of the system.
        supervision.post([this, work = std::move(work)] { work(*supervisor); });
    }

    // The UI thread's copy. The other threads must not read it; they are sent copies instead.
    TShellSettings settings;
    const FormationEvents events;
    TesterLink tester;
    // By channel number. Replaced on the UI thread only, where channelConfig() reads it.
    std::vector<ChannelConfig> configs;
    // Grows by one with each call of SuspendFormation() and is never reset.
    int suspends = 0;
    // The value of `suspends` at the channel's last suspension, 0 if there was none. One entry
    // more than there are channels lets the channel number be the index.
    std::vector<int> lastSuspends = std::vector<int>(size_t(settings.MaxChannels) + 1); // by channel
    SystemState state;
    // Guards `published` alone; `state` belongs to the UI thread and needs no lock.
    std::mutex publishing;
    std::optional<SystemState> published; // on its way to the UI thread
    // Its content means nothing; only its end counts, which toUi() notices. It must have no other
    // lasting owner.
    const std::shared_ptr<char> alive = std::make_shared<char>();
    std::unique_ptr<Supervisor> supervisor; // made and used on the supervision's thread
    UnprocessedTrays results{settings, logger()};
    WorkThread grading{[this] { results.process(platform::now()); }, 10s};
    StartNotes startNotes{settings, logger()};
    WorkThread files{[this] { startNotes.send(); }, 10s};
    // The supervisor is missing until the work posted by open() has run, hence the check before a
    // tick.
    WorkThread supervision{[this] {
                               if (supervisor)
                                   supervisor->tick(Supervisor::Clock::now());
                           },
                           100ms};
};

Result<std::unique_ptr<FormationSystem>> FormationSystem::open(const TShellSettings &settings,
                                                               const formats::TSystemLayout &layout,
                                                               FormationEvents events)
{
    Result<TesterLink> tester = TesterLink::open(settings.MaxChannels);
    if (!tester)
        return failure(tester.error());
    // The channels to be kept are found before the tester is combined anew. A failure up to here
    // returns before Parts exists, so no thread has to be ended.
    auto configs = configure(settings, layout, keptChannels(settings, layout));
    if (!configs)
        return failure(configs.error());
    auto parts = std::make_unique<Parts>(settings, std::move(events), *tester);
    // Copied first, because the work posted below moves the configurations away.
    parts->configs = *configs;
    SystemState state;
    state.cells.resize(size_t(settings.MaxChannels) + 1);
    state = withLayout(std::move(state), layout);
    readMarks(settings.SystemPath, state);
    const std::vector<ActiveTray> active = findActiveTrays(settings, layout);
    // Captures `state` as it is before the runs are added, as takeRuns() brings them in on the
    // supervision's side. The raw pointer stays valid when `parts` is moved, since only the
    // ownership passes on.
    parts->supervision.post([shell = parts.get(), settings, configs = std::move(*configs), state, active] {
        shell->supervisor =
            std::make_unique<Supervisor>(shell->tester, shell->ports(), settings, configs, state);
        shell->supervisor->raise(memshare::CombinedChannels);
        shell->supervisor->takeRuns(active);
    });
    // The windows' copy gets the same runs here, so that state() shows them at once and not only
    // after the first published state.
    for (const ActiveTray &tray : active)
        takeRun(state, tray);
    parts->state = std::move(state);
    // The constructor is private, which keeps std::make_unique from calling it.
    return std::unique_ptr<FormationSystem>(new FormationSystem(std::move(parts)));
}

FormationSystem::FormationSystem(std::unique_ptr<Parts> parts) : m_parts(std::move(parts)) {}

FormationSystem::~FormationSystem()
{
    // The marker is queued behind the commands given so far, and waiting for it lets them run
    // first. What they post to the files thread as they run is thus queued before files.finish().
    // The supervision is finished last because work on the files thread posts back to it.
    std::promise<void> commandsAreSent;
    m_parts->supervision.post([&] { commandsAreSent.set_value(); });
    commandsAreSent.get_future().wait();
    m_parts->results.stop();
    m_parts->files.finish();
    m_parts->supervision.finish();
}

const TShellSettings &FormationSystem::settings() const
{
    return m_parts->settings;
}

Result<void> FormationSystem::SetIni(const TShellSettings &changed)
{
    // The new settings hold in all threads even when storing them fails; the returned error
    // concerns the stored copy only.
    m_parts->settings = changed;
    m_parts->supervise([changed](Supervisor &supervisor) { supervisor.setSettings(changed); });
    m_parts->grading.post([parts = m_parts.get(), changed] { parts->results.setSettings(changed); });
    m_parts->files.post([parts = m_parts.get(), changed] { parts->startNotes.setSettings(changed); });
    return formation::SetIni(m_parts->settings);
}

void FormationSystem::readTesterAnew()
{
    m_parts->files.post([parts = m_parts.get(), before = m_parts->settings] {
        TShellSettings read = before;
        const auto configs = readTesterKeys(read).and_then([&] {
            // The cells and `lastSuspends` were sized for the number of channels at opening, so
            // that number stays whatever the tester's keys say now.
            read.MaxChannels = before.MaxChannels;
            return ReadTesterConfig(read);
        });
        // Nothing has been changed yet, so the former ranges and configurations stay in force.
        if (!configs)
            return parts->logger()(configs.error());
        parts->supervise([=](Supervisor &supervisor) { supervisor.setTester(read, *configs); });
        parts->toUi([=] {
            parts->settings.takeTester(read);
            parts->configs = *configs;
        });
    });
}

const SystemState &FormationSystem::state() const
{
    return m_parts->state;
}

void FormationSystem::SuspendFormation(Target target)
{
    // Counted here at once, not when the supervisor gets to it, so that hasSuspendedSince() is
    // right directly after the call.
    ++m_parts->suspends;
    for (const int channel : state().channelsOf(target))
        m_parts->lastSuspends[size_t(channel)] = m_parts->suspends;
    m_parts->supervise([target](Supervisor &supervisor) { supervisor.suspend(target); });
}

int FormationSystem::runningBeyond(const TSafetySettings &limits) const
{
    return int(std::ranges::count_if(state().channelsOf(Target::system()), [&](int channel) {
        // Works on copies of the cell and its readings: checkCell() may change them without
        // touching the shown state.
        Cell cell = state().cells[size_t(channel)];
        records::chInfoType info = channelInfo(channel);
        info.GOTO_byte1 = 0; // or a later record would have to confirm it
        const CellLimits counts = limitsOf(channelConfig(channel), limits);
        checkCell(cell, info, counts);
        return awaitsAction(cell, info, counts);
    }));
}

int FormationSystem::safetySuspended(Target target) const
{
    return int(std::ranges::count_if(state().channelsOf(target),
                                     [this](int channel) { return state().isSafetySuspended(channel); }));
}

std::vector<int> FormationSystem::suspendedAlone() const
{
    std::vector<int> channels;
    for (int channel = 1; channel < std::ssize(state().cells); ++channel) {
        if (state().cells[size_t(channel)].SuspendedAlone)
            channels.push_back(channel);
    }
    return channels;
}

int FormationSystem::suspends() const
{
    return m_parts->suspends;
}

bool FormationSystem::hasSuspendedSince(int suspends, Target target) const
{
    // A caller notes suspends(), say 4, and asks later. If channel 12 was suspended meanwhile its
    // entry is 5, and 5 > 4 answers true for a target that contains it.
    return std::ranges::any_of(state().channelsOf(target), [&](int channel) {
        return m_parts->lastSuspends[size_t(channel)] > suspends;
    });
}

void FormationSystem::ResumeFormation(Target target, bool all)
{
    // Goes first so that a changed delay is queued for the supervisor ahead of the command that
    // needs it.
    refreshStartDelay();
    m_parts->supervise([=](Supervisor &supervisor) { supervisor.resume(target, all); });
}

void FormationSystem::StopFormation(Target target)
{
    m_parts->supervise([target](Supervisor &supervisor) { supervisor.stop(target); });
}

void FormationSystem::prepareStart(TrayPlace place, std::function<void(bool looked)> done)
{
    m_parts->supervise([parts = m_parts.get(), place, done = std::move(done)](Supervisor &supervisor) {
        const bool looked = supervisor.prepareStart(place);
        parts->toUi([=] { done(looked); });
    });
}

void FormationSystem::StartFormation(TrayPlace place, const TrayStart &start,
                                     std::function<void(StartOutcome)> done)
{
    refreshStartDelay();
    // Runs on the UI thread. If the tester is combined otherwise, `done` has to wait for
    // combineAnew(): success passes on the original outcome, failure turns it into Failed with the
    // error of the combining.
    const auto answer = [this, done = std::move(done)](const StartOutcome &outcome) {
        if (!outcome.isCombinedOtherwise)
            return done(outcome);
        combineAnew([=](const Result<void> &combined) {
            done(combined ? outcome : StartOutcome{StartResult::Failed, combined.error()});
        });
    };
    m_parts->supervise([=, parts = m_parts.get()](Supervisor &supervisor) {
        supervisor.start(place, start, [=](const StartOutcome &outcome) {
            // Sends the notes right away, whatever the outcome, instead of leaving them to the
            // thread's 10 s round.
            parts->files.post([parts] { parts->startNotes.send(); });
            parts->toUi([=] { answer(outcome); });
        });
    });
}

// By the present tray layouts, but for the trays that run.
void FormationSystem::combineAnew(std::function<void(Result<void>)> done)
{
    formats::TSystemLayout layout = state().layout;
    for (size_t index = 0; index < state().trays.size(); ++index) {
        // `trays` and `places` run in parallel: the same index gives a tray and its column and
        // row.
        const Tray &tray = state().trays[index];
        const auto [column, row] = state().places[index];
        // A tray in use keeps the number it runs with. If that is 2 and its tray layout file now
        // says 4, it stays at 2, while an idle location gets 4.
        layout.at(column, row).Combined =
            tray.isInUse() ? tray.place.Combined
                           : formats::GetCombined(settings().SystemPath, tray.place.TrayLayoutName);
    }
    applyLayout(layout, LayoutFile::IsStored, std::move(done));
}

// People change it in the file while the shell runs.
void FormationSystem::refreshStartDelay()
{
    TShellSettings &settings = m_parts->settings;
    if (state().layout.TraySwitch != formats::TraySwitchType::Delayed32To256)
        return;
    // Only a changed value is sent on, so most starts cost the supervisor nothing.
    const int before = std::exchange(settings.StartDelay, readStartDelay(settings));
    if (settings.StartDelay != before)
        m_parts->supervise([settings](Supervisor &supervisor) { supervisor.setSettings(settings); });
}

void FormationSystem::markChannels(const std::vector<Mark> &marks)
{
    m_parts->supervise([marks](Supervisor &supervisor) { supervisor.mark(marks); });
}

void FormationSystem::clearFaults(const std::vector<int> &channels)
{
    m_parts->supervise([channels](Supervisor &supervisor) { supervisor.clearFaults(channels); });
}

void FormationSystem::applyLayout(const formats::TSystemLayout &layout, LayoutFile file,
                                  std::function<void(Result<void>)> done)
{
    // The layout passes through four steps: the supervisor accepts it, the files thread checks,
    // stores and combines, the supervisor takes it over, and the UI thread stores its name and
    // answers. Once accepted, it must end in setLayout() or keepLayout().
    Parts *parts = m_parts.get();
    const auto answer = [=](const Result<void> &outcome) { parts->toUi([=] { done(outcome); }); };
    const auto set = [=](Supervisor &supervisor, const Result<std::vector<ChannelConfig>> &configs,
                         const std::vector<ActiveTray> &active) {
        if (!configs) {
            supervisor.keepLayout();
            return answer(failure(configs.error()));
        }
        // Queued before setLayout(), so that the windows have the new configurations before a
        // state that follows from it.
        parts->toUi([=] { parts->configs = *configs; });
        supervisor.setLayout(layout, *configs, active);
        supervisor.raise(memshare::CombinedChannels);
        // The layout is in force by now. An error passed to `done` from here means only that the
        // settings could not be stored.
        parts->toUi([=] {
            parts->settings.SystemLayoutName = layout.SystemLayoutName;
            done(formation::SetIni(parts->settings));
        });
    };
    parts->supervise([=, settings = parts->settings](Supervisor &supervisor) {
        if (const auto accepted = supervisor.acceptLayout(layout); !accepted)
            return answer(accepted);
        parts->files.post([=] {
            const QString path = formats::systemLayoutPath(settings.SystemPath, layout.SystemLayoutName);
            const std::vector<ActiveTray> active = findActiveTrays(settings, layout);
            const std::vector<ChannelRange> kept = channelsInUse(settings, layout);
            // The first failure skips all that follows. Both checks therefore stand before the
            // saving, so a refusal leaves the layout file and the tester's combination as they
            // were.
            const auto configs =
                checkChannels(active, layout)
                    .and_then(
                        [&] { return mayCombine(settings.SystemPath, layout, settings.MaxChannels, kept); })
                    .and_then([&] {
                        return file == LayoutFile::ToBeStored ? formats::saveSystemLayout(path, layout)
                                                              : Result<void>();
                    })
                    .and_then([&] { return configure(settings, layout, kept); });
            parts->supervise([=](Supervisor &owner) { set(owner, configs, active); });
        });
    });
}

void FormationSystem::SetDigOut(int board, BoardOutput output)
{
    m_parts->supervise([=](Supervisor &supervisor) { supervisor.SetDigOut(board, output); });
}

void FormationSystem::raise(memshare::Flag flag)
{
    m_parts->supervise([flag](Supervisor &supervisor) { supervisor.raise(flag); });
}

void FormationSystem::FlushToFile()
{
    // Takes a copy of the link, so the files thread needn't reach into Parts for it.
    m_parts->files.post([tester = m_parts->tester] { tester.flush(); });
}

records::chInfoType FormationSystem::channelInfo(int channel) const
{
    // Read straight from the tester, so it can be newer than what state() shows for the same
    // channel.
    return m_parts->tester.info(channel);
}

const ChannelConfig &FormationSystem::channelConfig(int channel) const
{
    // Throws for a channel beyond the configurations. The reference ends when a new layout or
    // readTesterAnew() replaces them, so don't keep it.
    return m_parts->configs.at(size_t(channel));
}

} // namespace formation
