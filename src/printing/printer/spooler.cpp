#include "printing/printer/spooler.h"

#include "platform/messages.h"
#include "platform/patience.h"
#include "platform/uithread.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QEventLoop>
#include <QHash>
#include <QTimer>

#include <cups/cups.h>

#include <cstring>
#include <mutex>

#include <dlfcn.h>

namespace printing::spooler {
namespace {

using namespace std::chrono_literals;

constexpr int connectLimitMs = 5000;
constexpr std::chrono::milliseconds betweenLooks = 1ms;
constexpr std::chrono::seconds questionLimit = 5s;
constexpr std::chrono::seconds jobLimit = 10s;        // the printer may have to wake up
constexpr std::chrono::seconds standstillLimit = 30s; // of a document on its way, which may be slow

constexpr double hundredths = 100; // the spooler measures in hundredths of a millimetre
// Of the application object: the engine library has its own copy of this code, and Qt calls the program's.
constexpr char foundProperty[] = "printersForQt";
constexpr char nameAttribute[] = "printer-name", temporaryAttribute[] = "printer-is-temporary";

template<auto release>
using Releaser = decltype([](auto *object) { release(object); });

void freeDestination(cups_dest_t *destination)
{
    cupsFreeDests(1, destination);
}

using Connection = std::unique_ptr<http_t, Releaser<httpClose>>;
using Reply = std::unique_ptr<ipp_t, Releaser<ippDelete>>;
using Destination = std::unique_ptr<cups_dest_t, Releaser<freeDestination>>;
using Abilities = std::unique_ptr<cups_dinfo_t, Releaser<cupsFreeDestInfo>>;

// Of whoever waits for a thread that talks to the spooler.
class Patience
{
public:
    explicit Patience(std::chrono::seconds limit) : m_end(limit) {}

    // The thread has come further. False: nobody waits any more, and a failure has been told.
    bool renew(std::chrono::seconds limit)
    {
        const std::lock_guard lock(m_mutex);
        if (!m_isOver)
            m_end = QDeadlineTimer(limit);
        return !m_isOver;
    }

    bool isOver()
    {
        const std::lock_guard lock(m_mutex);
        m_isOver = m_isOver || m_end.hasExpired();
        return m_isOver;
    }

private:
    std::mutex m_mutex;
    QDeadlineTimer m_end;
    bool m_isOver = false;
};

// Runs `talk` on a connection and a thread of its own. The library may wait for minutes for a printer of the
// network, and can't be told to stop: the thread then goes on by itself, so `talk` owns what it works with.
template<typename T, typename Talk>
Result<T> withSpooler(const std::shared_ptr<Patience> &patience, Talk talk)
{
    auto answer = platform::runDetached([patience, talk]() -> Result<T> {
        const Connection connection(httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC,
                                                 cupsEncryption(), 1, connectLimitMs, nullptr));
        if (!connection)
            return failure("The print spooler does not answer.");
        // The default would ask for a password on the terminal.
        cupsSetPasswordCB2([](auto...) -> const char * { return nullptr; }, nullptr);
        httpSetTimeout(connection.get(), standstillLimit.count(), nullptr, nullptr);
        return talk(connection.get());
    });
    const auto isThere = [&] { return answer.wait_for(0s) == std::future_status::ready; };
    const auto isSettled = [&] { return isThere() || patience->isOver(); };
    QEventLoop loop;
    QTimer timer;
    timer.callOnTimeout([&] {
        if (isSettled())
            loop.quit();
    });
    timer.start(betweenLooks);
    platform::waitForWork(loop);
    while (!isSettled()) // the program is ending, and the loop with it
        answer.wait_for(betweenLooks);
    if (!isThere())
        return failure("The printer does not answer, so nothing is printed. Switch it on or choose another "
                       "one, then print again.");
    return answer.get();
}

auto refusal()
{
    return failure(QString::fromUtf8(cupsLastErrorString()));
}

// Without those that the spooler makes for a job on a printer of the network, and takes away again.
QStringList lastingQueues(ipp_t *reply)
{
    struct Queue {
        QString name;
        bool isTemporary = false;
    };
    std::vector<Queue> queues(1);
    for (ipp_attribute_t *next = ippFirstAttribute(reply); next; next = ippNextAttribute(reply)) {
        const std::string_view attribute = ippGetName(next) ? ippGetName(next) : "";
        if (attribute.empty()) // between two queues
            queues.emplace_back();
        else if (attribute == nameAttribute)
            queues.back().name = QString::fromUtf8(ippGetString(next, 0, nullptr));
        else if (attribute == temporaryAttribute)
            queues.back().isTemporary = ippGetBoolean(next, 0);
    }
    QStringList names;
    for (const Queue &queue : queues) {
        if (!queue.name.isEmpty() && !queue.isTemporary)
            names << queue.name;
    }
    return names;
}

// The library's own function takes Letter for the default of every queue for which the user has set none.
bool findDefaultPaper(http_t *http, cups_dest_t *destination, cups_dinfo_t *abilities, cups_size_t *size)
{
    const auto find = [&](const char *name) {
        const pwg_media_t *paper = name ? pwgMediaForPPD(name) : nullptr; // users write "A4"
        return name
               && cupsGetDestMediaByName(http, destination, abilities, paper ? paper->pwg : name,
                                         CUPS_MEDIA_FLAGS_DEFAULT, size);
    };
    return find(cupsGetOption(CUPS_MEDIA, destination->num_options, destination->options))
           || find(ippGetString(cupsFindDestDefault(http, destination, abilities, CUPS_MEDIA), 0, nullptr));
}

// Without `wanted`: the queue's default paper.
Result<cups_size_t> paperOf(const QString &queue, std::optional<QSize> wanted)
{
    static QHash<QString, std::weak_ptr<Patience>> overdue; // nobody asks or waits for these meanwhile
    if (!overdue.value(queue).expired())
        return failure("The printer does not answer.");
    const auto patience = std::make_shared<Patience>(questionLimit);
    const auto paper = withSpooler<cups_size_t>(patience, [=](http_t *http) -> Result<cups_size_t> {
        const Destination destination(cupsGetNamedDest(http, queue.toUtf8().constData(), nullptr));
        const Abilities abilities(destination ? cupsCopyDestInfo(http, destination.get()) : nullptr);
        if (!abilities)
            return refusal();
        cups_size_t size{};
        const bool known =
            wanted ? cupsGetDestMediaBySize(http, destination.get(), abilities.get(), wanted->width(),
                                            wanted->height(), CUPS_MEDIA_FLAGS_DEFAULT, &size)
                   : findDefaultPaper(http, destination.get(), abilities.get(), &size);
        return known ? Result<cups_size_t>(size) : refusal();
    });
    if (patience->isOver())
        overdue[queue] = patience;
    return paper;
}

QString mediaName(const QPageSize &paper)
{
    const QSizeF size = paper.size(QPageSize::Millimeter);
    if (paper.id() == QPageSize::Custom)
        return QString("Custom.%1x%2mm").arg(size.width()).arg(size.height());
    return paper.key();
}

Options optionsOf(const Job &job)
{
    constexpr std::array qualities{CUPS_PRINT_QUALITY_HIGH, CUPS_PRINT_QUALITY_NORMAL,
                                   CUPS_PRINT_QUALITY_DRAFT, CUPS_PRINT_QUALITY_DRAFT};
    const PrinterSettings &settings = job.settings;
    Options options = job.options;
    options[CUPS_MEDIA] = mediaName(settings.pageSize());
    options[CUPS_ORIENTATION] =
        settings.orientation == poLandscape ? CUPS_ORIENTATION_LANDSCAPE : CUPS_ORIENTATION_PORTRAIT;
    options[CUPS_COPIES] = QString::number(settings.copies);
    options[CUPS_PRINT_QUALITY] = qualities.at(settings.quality);
    options["print-scaling"] = "none"; // labels must meet their places on the sheet
    return options;
}

int createJob(http_t *http, const Job &job, const QByteArray &title)
{
    cups_option_t *list = nullptr;
    int count = 0;
    const Options options = optionsOf(job);
    for (auto option = options.begin(); option != options.end(); ++option)
        count = cupsAddOption(option.key().toUtf8().constData(), option->toUtf8().constData(), count, &list);
    const int id = cupsCreateJob(http, job.queue.toUtf8().constData(), title.constData(), count, list);
    cupsFreeOptions(count, list);
    return id;
}

// The spooler drops a document that isn't finished.
bool sendDocument(http_t *http, const Job &job, int id, const QByteArray &title, Patience &patience)
{
    constexpr qsizetype pieceSize = 65536;
    const QByteArray queue = job.queue.toUtf8();
    const auto goesOn = [&] { return patience.renew(standstillLimit); };
    bool sent = goesOn()
                && cupsStartDocument(http, queue.constData(), id, title.constData(), CUPS_FORMAT_PDF, true)
                       == HTTP_STATUS_CONTINUE;
    for (qsizetype start = 0; sent && goesOn() && start < job.pdf.size(); start += pieceSize) {
        const qsizetype size = std::min(pieceSize, job.pdf.size() - start);
        sent = cupsWriteRequestData(http, job.pdf.constData() + start, size) == HTTP_STATUS_CONTINUE;
    }
    return goesOn() && cupsFinishDocument(http, queue.constData()) <= IPP_STATUS_OK_CONFLICTING && sent
           && goesOn();
}

// The spooler takes 255 bytes without control characters; the end of a path says more than its start.
QByteArray jobName(const QString &title)
{
    constexpr qsizetype longest = 255;
    QString name = title;
    name.removeIf([](QChar character) { return character.category() == QChar::Other_Control; });
    while (name.toUtf8().size() > longest)
        name.remove(0, name.front().isHighSurrogate() ? 2 : 1);
    return name.toUtf8();
}

// Null: Qt asks the spooler by itself.
const Destinations *foundForQt()
{
    return platform::isUiThread()
               ? static_cast<const Destinations *>(qApp->property(foundProperty).value<void *>())
               : nullptr;
}

} // namespace

Result<Queues> queues()
{
    return withSpooler<Queues>(std::make_shared<Patience>(questionLimit), [](http_t *http) -> Result<Queues> {
        ipp_t *request = ippNewRequest(IPP_OP_CUPS_GET_PRINTERS);
        constexpr std::array attributes{nameAttribute, temporaryAttribute};
        ippAddStrings(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes", attributes.size(),
                      nullptr, attributes.data());
        const Reply reply(cupsDoRequest(http, request, "/"));
        if (!reply)
            return refusal();
        Queues found{.names = lastingQueues(reply.get())};
        if (const Destination preferred{cupsGetNamedDest(http, nullptr, nullptr)})
            found.preferred = QString::fromUtf8(preferred->name);
        return found;
    });
}

struct Destinations {
    Destinations() = default;
    ~Destinations() { cupsFreeDests(count, all); }
    Q_DISABLE_COPY_MOVE(Destinations)

    int count = 0;
    cups_dest_t *all = nullptr;
};

static std::shared_ptr<Destinations> destinationsOf(const Queues &queues)
{
    const auto made = std::make_shared<Destinations>();
    for (const QString &name : queues.names)
        made->count = cupsAddDest(name.toUtf8().constData(), nullptr, made->count, &made->all);
    if (auto *preferred = cupsGetDest(queues.preferred.toUtf8().constData(), nullptr, made->count, made->all))
        preferred->is_default = true;
    return made;
}

PrintersForQt::PrintersForQt(const std::optional<Queues> &own, const QString &chosen)
{
    using Found = std::shared_ptr<Destinations>;
    const auto find = [](http_t *http) -> Result<Found> {
        const auto found = std::make_shared<Destinations>();
        found->count = cupsGetDests2(http, &found->all);
        return found;
    };
    if (own)
        m_found = withSpooler<Found>(std::make_shared<Patience>(questionLimit), find).value_or(nullptr);
    if (!m_found)
        m_found = destinationsOf(own.value_or(Queues()));
    if (own && !chosen.isEmpty()) // has no effect where it is listed already
        m_found->count = cupsAddDest(chosen.toUtf8().constData(), nullptr, m_found->count, &m_found->all);
    m_outer = qApp->property(foundProperty);
    qApp->setProperty(foundProperty, QVariant::fromValue<void *>(m_found.get()));
}

PrintersForQt::~PrintersForQt()
{
    qApp->setProperty(foundProperty, m_outer);
}

QPageSize defaultPaper(const QString &queue)
{
    const Result<cups_size_t> paper = paperOf(queue, std::nullopt);
    return paper ? QPageSize(QSizeF(paper->width, paper->length) / hundredths, QPageSize::Millimeter)
                 : QPageSize();
}

QMarginsF unprintableBorder(const QString &queue, const QPageSize &paper)
{
    const Result<cups_size_t> size =
        paperOf(queue, (paper.size(QPageSize::Millimeter) * hundredths).toSize());
    return size ? QMarginsF(size->left, size->top, size->right, size->bottom) / hundredths : QMarginsF();
}

Result<void> submit(const Job &job)
{
    const auto patience = std::make_shared<Patience>(jobLimit);
    return withSpooler<void>(patience, [=](http_t *http) -> Result<void> {
        const QByteArray title = jobName(job.title);
        const int id = createJob(http, job, title);
        if (id == 0 && cupsLastErrorString() == std::string_view(std::strerror(ENOENT)))
            return failure(QString("The printer \"%1\" was not found. Is it switched on?").arg(job.queue));
        if (id == 0 && cupsLastError() == IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS)
            return failure(QString("The printer \"%1\" takes no jobs. Is it switched on?").arg(job.queue));
        if (id == 0)
            return refusal();
        if (sendDocument(http, job, id, title, *patience))
            return {};
        const auto reason = refusal();
        cupsCancelJob2(http, job.queue.toUtf8().constData(), id, false);
        return reason;
    });
}

} // namespace printing::spooler

// These two take the place of the library's functions, above all where Qt's plugin for printers calls them.
int cupsGetDests(cups_dest_t **destinations)
{
    const auto *found = printing::spooler::foundForQt();
    if (!found)
        return cupsGetDests2(CUPS_HTTP_DEFAULT, destinations);
    int count = 0;
    *destinations = nullptr;
    for (int index = 0; index < found->count; ++index)
        count = cupsCopyDest(&found->all[index], count, destinations);
    return count;
}

// The library would look for an unknown name in the network, and Qt asks for "Print to File (PDF)", too.
cups_dest_t *cupsGetNamedDest(http_t *http, const char *name, const char *instance)
{
    static const auto original =
        reinterpret_cast<decltype(&cupsGetNamedDest)>(dlsym(RTLD_NEXT, "cupsGetNamedDest"));
    const auto *found = printing::spooler::foundForQt();
    if (!found)
        return original(http, name, instance);
    cups_dest_t *copy = nullptr;
    cupsCopyDest(cupsGetDest(name, instance, found->count, found->all), 0, &copy);
    return copy;
}
