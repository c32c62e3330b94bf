#include "chamber/windows/stepped/activitiespage.h"

#include "platform/files/files.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"

#include <QDateTime>
#include <QLocale>
#include <QVBoxLayout>

namespace chamber {

using namespace widgets;

namespace {

constexpr std::chrono::milliseconds betweenLooks(250);
constexpr int mostFiles = 250;

int mostLinesOf(stepped::Type type)
{
    return type == stepped::Serial ? 1000 : 500;
}

QString pageFile(const QString &folder, int number)
{
    return QString("%1\\debug-%2.log").arg(folder).arg(number, 3, 10, QLatin1Char('0'));
}

// The last one of an earlier run; once there are all, they are written anew.
int lastPageIn(const QString &folder)
{
    for (int number = 1; number <= mostFiles; ++number) {
        if (!platform::fileExists(pageFile(folder, number)))
            return number - 1;
    }
    return 0;
}

// A line is coloured from its first keyword on.
ColoredLog::Line colored(const QString &line)
{
    static const std::pair<QString, QColor> marks[] = {
        {"sent", "teal"}, {"recv", "navy"}, {"read", "purple"}, {"wrte", "maroon"}, {"prob", "red"}};
    qsizetype first = line.size();
    QColor color;
    for (const auto &[word, ink] : marks) {
        if (const qsizetype at = line.indexOf(word); at >= 0 && at < first) {
            first = at;
            color = ink;
        }
    }
    return {{line.first(first), {}}, {line.sliced(first), color}};
}

} // namespace

ActivitiesPage::ActivitiesPage(stepped::Type type, Host &host)
    : m_type(type),
      m_host(host),
      m_desk(host.memory<stepped::Desk>()),
      Memo(new ColoredLog("Memo", 0)),
      LineLbl(label("LineLbl")),
      LvlCombo(choice("LvlCombo", {"Off", "Low", "Mid.", "High"}, m_desk->isLogging())),
      DebugBox(checkBox("DebugBox", "Enable", m_desk->isLogging()))
{
    if (type == stepped::Serial)
        m_fileCount = lastPageIn(host.configuration.systemFolder + "\\EVType64Debug");
    constexpr int usualLine = 80;
    Memo->setMinimumWidth(usualLine * Memo->fontMetrics().horizontalAdvance('0'));
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(Memo, 1);
    layout->addWidget(
        row({button("ClrBtn", "Clear", [this] { Memo->clear(), m_lines = 0; }),
             button("SaveBtn", "Save", [this] { save(); }), stretch, LineLbl, LvlCombo, DebugBox}));
    connect(DebugBox, &QCheckBox::clicked, this, &ActivitiesPage::enable);
    connect(LvlCombo, &QComboBox::activated, this, [this](int level) {
        if (level == 0)
            enable(false);
    });
    m_timer.callOnTimeout(this, &ActivitiesPage::takeLines);
    m_timer.start(betweenLooks);
    takeLines();
}

void ActivitiesPage::takeLines()
{
    for (const QString &line : m_desk->takeLines()) {
        Memo->addLine(m_type == stepped::Serial ? colored(line) : ColoredLog::Line{{line, {}}});
        if (++m_lines > mostLinesOf(m_type))
            turnPage();
    }
    LineLbl->setText(QString("Line: %1/%2").arg(m_lines).arg(mostLinesOf(m_type)));
}

void ActivitiesPage::turnPage()
{
    if (m_type == stepped::Serial) {
        m_fileCount = m_fileCount < mostFiles ? m_fileCount + 1 : 0;
        const QString folder = m_host.configuration.systemFolder + "\\EVType64Debug";
        const auto kept = platform::makeFolders(folder).and_then([&] {
            return platform::replaceFileUnsynced(pageFile(folder, m_fileCount), Memo->toPlainText().toUtf8());
        });
        if (!kept)
            m_host.journal.AddCommStatus(kept.error());
    }
    Memo->clear();
    m_lines = 0;
}

void ActivitiesPage::enable(bool isOn)
{
    m_desk->setLogging(isOn);
    DebugBox->setChecked(isOn);
    if (isOn && LvlCombo->currentIndex() == 0)
        LvlCombo->setCurrentIndex(1);
}

void ActivitiesPage::save()
{
    const QString text = Memo->toPlainText();
    if (text.trimmed().isEmpty())
        return;
    const QString time = QLocale::c().toString(QDateTime::currentDateTime(), "dd-MMM-yyyy_HHmmss");
    const QString path = QString("%1\\DebugOut-%2.txt").arg(m_host.configuration.systemFolder, time);
    if (const auto saved = platform::replaceLines(path, text.split('\n')); !saved)
        return platform::notify({.text = saved.error(), .severity = platform::Severity::Error});
    Memo->clear();
    m_lines = 0;
}

} // namespace chamber
