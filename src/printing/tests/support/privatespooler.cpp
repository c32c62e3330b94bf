#include "printing/tests/support/privatespooler.h"

#include "printing/printer/spooler.h"
#include "testing/support.h"

#include <QDir>

#include <csignal>
#include <cups/cups.h>
#include <sys/prctl.h>

namespace test {
namespace {

constexpr char settings[] = R"(Listen %1/socket
Browsing No
WebInterface No
<Policy default>
JobPrivateValues none
<Limit All>
Order deny,allow
</Limit>
</Policy>
)";

constexpr char folders[] = R"(ServerRoot %1
RequestRoot %1/spool
TempDir %1/temp
CacheDir %1/cache
StateDir %1/cache
DataDir %1
AccessLog %1/log
ErrorLog %1/log
PageLog %1/log
Printcap %1/printcap
FileDevice Yes
)";

constexpr char queues[] = R"(<Printer Closed>
DeviceURI file:///dev/null
State Stopped
Accepting No
</Printer>
<DefaultPrinter Office>
DeviceURI file:///dev/null
State Stopped
Accepting Yes
</DefaultPrinter>
)";

constexpr char driver[] = R"(*PPD-Adobe: "4.3"
*LanguageEncoding: ISOLatin1
*ModelName: "Office"
*NickName: "Office"
*cupsFilter2: "application/pdf application/pdf 0 -"
*OpenUI *PageSize: PickOne
*DefaultPageSize: Letter
*PageSize Letter: ""
*PageSize A4: ""
*CloseUI: *PageSize
*DefaultImageableArea: Letter
*ImageableArea Letter: "18 18 594 774"
*ImageableArea A4: "18 18 577 824"
*DefaultPaperDimension: Letter
*PaperDimension Letter: "612 792"
*PaperDimension A4: "595 842"
)";

} // namespace

PrivateSpooler::PrivateSpooler()
{
    const QString root = m_folder.path();
    for (const char *folder : {"spool", "cache", "temp"})
        QDir(root).mkdir(folder);
    putFile(root + "/cupsd.conf", QString(settings).arg(root).toLocal8Bit());
    putFile(root + "/cups-files.conf", QString(folders).arg(root).toLocal8Bit());
    putFile(root + "/printers.conf", queues);
    putFile(root + "/ppd/Office.ppd", driver);
    putFile(root + "/ppd/Closed.ppd", QByteArray(driver).replace("Size: Letter", "Size: A4"));
    putFile(root + "/mime/mime.types", "application/pdf pdf\napplication/octet-stream\n");
    qputenv("CUPS_SERVER", (root + "/socket").toLocal8Bit());
    qputenv("HOME", root.toLocal8Bit()); // where a user keeps a default printer
    qunsetenv("PRINTER");
    qunsetenv("LPDEST");
    cupsSetServer(qgetenv("CUPS_SERVER").constData());

    m_daemon.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); }); // should the test crash
    m_daemon.start("/usr/sbin/cupsd", {"-f", "-c", root + "/cupsd.conf", "-s", root + "/cups-files.conf"});
    const auto answers = [] { return printing::spooler::queues().has_value(); };
    eventually([&] { return answers() || m_daemon.state() == QProcess::NotRunning; });
    if (!answers())
        throw std::runtime_error("The spooler did not start; \"cupsd -t\" tells why.");
}

void PrivateSpooler::stop()
{
    m_daemon.kill();
    m_daemon.waitForFinished();
}

void PrivateSpooler::setSilent(bool silent)
{
    kill(pid_t(m_daemon.processId()), silent ? SIGSTOP : SIGCONT);
}

void PrivateSpooler::makeTemporaryQueue(const QByteArray &name)
{
    ipp_t *request = ippNewRequest(IPP_OP_CUPS_ADD_MODIFY_PRINTER);
    const QByteArray uri = "ipp://localhost/printers/" + name;
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, uri.constData());
    ippAddString(request, IPP_TAG_PRINTER, IPP_TAG_URI, "device-uri", nullptr, "file:///dev/null");
    ippAddInteger(request, IPP_TAG_PRINTER, IPP_TAG_ENUM, "printer-state", IPP_PSTATE_STOPPED);
    ippAddBoolean(request, IPP_TAG_PRINTER, "printer-is-accepting-jobs", true);
    ippAddBoolean(request, IPP_TAG_PRINTER, "printer-is-temporary", true);
    ippDelete(cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/"));
}

QMap<QString, QString> PrivateSpooler::attributesOf(int job) const
{
    ipp_t *request = ippNewRequest(IPP_OP_GET_JOB_ATTRIBUTES);
    const QByteArray uri = "ipp://localhost/jobs/" + QByteArray::number(job);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "job-uri", nullptr, uri.constData());
    ipp_t *reply = cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/");
    QMap<QString, QString> attributes;
    for (ipp_attribute_t *next = ippFirstAttribute(reply); next; next = ippNextAttribute(reply)) {
        char value[512];
        ippAttributeString(next, value, sizeof value);
        if (ippGetGroupTag(next) == IPP_TAG_JOB)
            attributes[ippGetName(next)] = value;
    }
    ippDelete(reply);
    return attributes;
}

QString PrivateSpooler::documentOf(int job) const
{
    return m_folder.filePath(QString("spool/d%1-001").arg(job, 5, 10, QChar('0')));
}

} // namespace test
