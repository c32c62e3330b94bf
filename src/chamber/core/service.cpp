/*
 * Runs one thread for each line of a driver, and on it serves the line's chambers in turn. A turn
 * sends a due stop, carries out commands, looks at a new set point and then reads and sets as the
 * driver's manner demands. What comes of it goes to the Chamber and, in words, to the host's
 * journal. Other threads reach a line through wake(), which cuts its rest short. To finish, the
 * driver is told to end, the lines are woken and their threads are joined.
 */
#include "chamber/core/service.h"

#include "platform/texts/numbers.h"

#include <QEventLoop>

namespace chamber {

using namespace std::chrono;

namespace {

Q_LOGGING_CATEGORY(lcService, "trevik.chamber", QtInfoMsg)

constexpr milliseconds betweenStops = 10s, longestRest = 1s;
// These texts are also the keys of Turn::complaints, so a success must erase the same one under
// which the failure was told.
const QString setting = "Failed setting chamber ", readingIt = "Failed reading chamber ",
              stopping = "Failed stopping chamber ";

QString valuesOf(const SetPoint &setPoint)
{
    QStringList values;
    if (setPoint.celsius)
        values << platform::formatFixed(*setPoint.celsius, 1) + " °C";
    if (setPoint.humidity)
        values << platform::formatFixed(*setPoint.humidity, 1) + " %RH";
    return values.isEmpty() ? "no values" : values.join(", ");
}

} // namespace

// The chambers that share one line, and the thread that serves them. Once it runs, only that
// thread uses m_turns and m_lookedForOrders, which therefore need no lock; m_mutex guards
// m_isWoken alone.
class Service::Line
{
public:
    Line(Host &host, Driver &driver) : m_host(host), m_driver(driver) {}

    void add(int chamber) { m_chambers.push_back(chamber); }
    // Comes after the last add(), since the thread goes through m_chambers without a lock.
    void start()
    {
        m_thread = std::jthread([this] { run(); });
    }
    void wake();

private:
    struct Turn {
        Clock::time_point next, nextAttendance;
        int order = 0;                         // the last one that was looked at
        std::map<QString, QString> complaints; // by what failed; told once, until it works again
    };

    void run();
    void rest();
    void tryToServe(int number);
    void serveOrders();
    void serve(int number);
    void sendStop(int number, int order);
    bool acceptOrder(int number);
    void sendSetPoint(int number);
    void read(int number);
    void complain(int number, const QString &failed, const QString &sentence);

    Host &m_host;
    Driver &m_driver;
    std::vector<int> m_chambers;
    std::map<int, Turn> m_turns;
    std::mutex m_mutex;
    std::condition_variable m_woken;
    bool m_isWoken = false;
    Clock::time_point m_lookedForOrders;
    // Declared last and so destroyed first: its destructor joins the thread while the members that
    // run() uses still exist.
    std::jthread m_thread;
};

// The flag keeps a call that comes while the line is busy: the next rest() finds it set and
// returns at once.
void Service::Line::wake()
{
    {
        const std::scoped_lock lock(m_mutex);
        m_isWoken = true;
    }
    m_woken.notify_one();
}

void Service::Line::run()
{
    const QEventLoop dispatcher; // serial ports and HTTP requests need one on their thread
    while (!m_driver.ends()) {
        for (const int number : m_chambers) {
            serveOrders();
            tryToServe(number);
        }
        rest();
    }
    m_driver.leaveLine(m_chambers);
}

void Service::Line::tryToServe(int number)
{
    // An exception costs this chamber its turn and no more. If it left run(), it would end the
    // whole program.
    try {
        if (!m_driver.ends() && m_driver.serves(number))
            serve(number);
    } catch (const std::exception &error) {
        qCWarning(lcService) << "chamber" << number << error.what();
        m_host.journal.AddCommStatus("Exception in State Machine. Retrying...");
    }
}

// A stop or a set point doesn't wait until all the others of a long line have been read.
void Service::Line::serveOrders()
{
    constexpr milliseconds betweenLooks = 100ms;
    // run() comes here before each chamber, so this spares a long line from going through all its
    // chambers every time.
    if (Clock::now() - m_lookedForOrders < m_host.hurried(betweenLooks))
        return;
    m_lookedForOrders = Clock::now();
    for (const int number : m_chambers) {
        const Chamber &chamber = m_host.chamber(number);
        const auto order = chamber.setPointToSend();
        // An order whose number the line has already looked at waits for the chamber's ordinary
        // turn.
        if ((order && order->number != m_turns[number].order) || chamber.stopToSend(Clock::now()))
            tryToServe(number);
    }
}

void Service::Line::rest()
{
    // Sleeps until the earliest thing that is due, or for longestRest at most. With turns due in
    // 400 and 700 ms it wakes after 400; a time already past makes it return at once.
    auto until = Clock::now() + m_host.hurried(longestRest);
    for (const auto &[number, turn] : m_turns) {
        if (m_driver.readsInTurn())
            until = std::min(until, turn.next);
        if (m_driver.manners().betweenAttendances > 0ms)
            until = std::min(until, turn.nextAttendance);
    }
    std::unique_lock lock(m_mutex);
    // The exchange takes the flag back, so one wake() ends one rest.
    m_woken.wait_until(lock, until, [this] { return std::exchange(m_isWoken, false); });
}

// The stop goes first, so that neither commands nor a slow reading hold it up. A new order makes a
// reading and the sending due at once, whatever turn.next says.
void Service::Line::serve(int number)
{
    Chamber &chamber = m_host.chamber(number);
    if (const auto stop = chamber.stopToSend(Clock::now()))
        sendStop(number, *stop);
    for (const QString &command : chamber.takeCommands())
        m_driver.operate(number, command);
    const bool hasNewOrder = acceptOrder(number);

    Turn &turn = m_turns[number];
    if (m_driver.readsInTurn()) {
        if (const auto begun = Clock::now(); hasNewOrder || begun >= turn.next) {
            // Counted from the turn's beginning, so that the turn's own duration doesn't slow the
            // pace: at 1000 ms, a turn that takes 300 leaves 700.
            const auto next = [&] { return begun + m_host.hurried(m_driver.betweenTurnsOf(number)); };
            turn.next = next(); // should the turn throw
            read(number);
            sendSetPoint(number);
            turn.next = next(); // it may have changed the chamber's pace
        }
    } else {
        // Without readings in turn, the set point goes out whenever the chamber is served, and a
        // reading is made only when asked for.
        sendSetPoint(number);
        if (chamber.isReadingAsked())
            read(number);
    }

    const milliseconds betweenAttendances = m_driver.manners().betweenAttendances;
    if (betweenAttendances > 0ms && Clock::now() >= turn.nextAttendance) {
        // Set before attend(), so that an exception there doesn't make the attendance due again at
        // once.
        turn.nextAttendance = Clock::now() + m_host.hurried(betweenAttendances);
        m_driver.attend(number);
    }
}

void Service::Line::sendStop(int number, int order)
{
    const Result<void> stopped = m_driver.stop(number);
    // The chamber learns of a failure as well, together with the time before which the stop isn't
    // due again.
    m_host.chamber(number).stopTried(order, stopped.has_value(), Clock::now() + m_host.hurried(betweenStops));
    if (stopped)
        m_turns[number].complaints.erase(stopping);
    else if (!m_driver.ends())
        complain(number, stopping, stopped.error());
}

// True when there is an order that wasn't looked at before and the driver counts it as one. Its
// number is noted first, so that it passes through accept() once, however long it stays to be
// sent.
bool Service::Line::acceptOrder(int number)
{
    Chamber &chamber = m_host.chamber(number);
    auto order = chamber.setPointToSend();
    Turn &turn = m_turns[number];
    if (!order || turn.order == order->number)
        return false;
    turn.order = order->number;
    turn.complaints.erase(setting);
    // A failure here is only told. Whether the order stands is decided by isOrder(), from the set
    // point as accept() leaves it.
    if (const auto accepted = m_driver.accept(number, order->setPoint); !accepted)
        complain(number, setting, accepted.error());
    if (!m_driver.isOrder(order->setPoint)) {
        chamber.setPointRefused(*order);
        return false;
    }
    chamber.correct(*order);
    return true;
}

void Service::Line::sendSetPoint(int number)
{
    Chamber &chamber = m_host.chamber(number);
    const auto order = chamber.setPointToSend();
    Turn &turn = m_turns[number];
    if (!order || order->number != turn.order) // a newer one is looked at first
        return;
    if (const auto taken = m_driver.set(number, order->setPoint)) {
        chamber.setPointTaken(*order);
        turn.complaints.erase(setting);
        m_host.journal.AddCommStatus(
            QString("Chamber %1 is set to %2").arg(number).arg(valuesOf(order->setPoint)));
    } else if (!m_driver.ends()) {
        // A driver that reads in turn tries again with the next turn, as long as the chamber still
        // has the order to send. For the others the order ends here as refused.
        if (!m_driver.readsInTurn())
            chamber.setPointRefused(*order);
        complain(number, setting, taken.error());
    }
}

void Service::Line::read(int number)
{
    const Result<Reading> reading = m_driver.read(number);
    // A failure while the driver ends comes from the ending and says nothing about the chamber; a
    // reading that succeeded is still reported.
    if (m_driver.ends() && !reading)
        return;
    m_host.chamber(number).report(reading, Clock::now());
    if (reading)
        m_turns[number].complaints.erase(readingIt);
    else
        complain(number, readingIt, reading.error());
}

void Service::Line::complain(int number, const QString &failed, const QString &sentence)
{
    const auto [known, isFirst] = m_turns[number].complaints.try_emplace(failed);
    // A first complaint with an empty sentence equals the empty entry just made, so isFirst is
    // needed to count it as new.
    const bool isNew = std::exchange(known->second, sentence) != sentence || isFirst;
    if (isNew && !sentence.isEmpty())
        m_host.journal.AddCommStatus(sentence);
    // The same failure three times running gives one such line from a driver that reads in turn,
    // and three from another, where each attempt was asked for.
    if (isNew || !m_driver.readsInTurn())
        m_host.journal.AddCommStatus(failed + QString::number(number));
}

Service::Service(Host &host, std::unique_ptr<Driver> driver) : m_driver(std::move(driver))
{
    // Chambers for which lineOf() gives the same name share a Line and its thread. No line starts
    // before all chambers are spread.
    for (const int number : m_driver->chambers()) {
        auto &line = m_lines[m_driver->lineOf(number)];
        if (!line)
            line = std::make_unique<Line>(host, *m_driver);
        line->add(number);
        m_lineOf[number] = line.get();
    }
    for (const auto &[name, line] : m_lines)
        line->start();
}

Service::~Service()
{
    // end() must come before wake(): a line woken earlier could find the driver still running and
    // lie down to rest again, which would hold up the join below.
    m_driver->end();
    for (const auto &[name, line] : m_lines)
        line->wake();
    m_lines.clear(); // waits for their threads
}

void Service::wake(int chamber)
{
    if (const auto line = m_lineOf.find(chamber); line != m_lineOf.end())
        line->second->wake();
}

} // namespace chamber
