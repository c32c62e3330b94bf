/*
 * Writes a child window's section of a chart file and applies one that was read. The place is
 * stored relative to the main window's room, so a chart opened in a room of another size keeps its
 * proportions. section() and open() handle the frame and leave the rest to writeSection and
 * readSection of the derived class. The save commands ask the shell for a name, write through
 * saveTo, and then update the unsaved marks where the whole chart was kept.
 */
#include "datamgmt/core/files/values.h"
#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/childwindow.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"

#include <QMdiSubWindow>

namespace datamgmt {
namespace {

constexpr double wholeRoom = 1000; // places are kept in thousandths of the main window's room

// What a damaged file asks for may be out of sight, or larger than the memory.
QRect reachable(QRectF place, QSizeF room)
{
    constexpr double most = 4; // times the room
    // Width and height are limited separately: in a room of 1000 by 700, a place of 9000 by 500
    // becomes 4000 by 500.
    place.setSize(place.size().boundedTo(room * most));
    // A place that merely sticks out is left where it is; one wholly outside goes to the top left
    // corner.
    if (!place.intersects({{}, room}))
        place.moveTo(0, 0);
    return place.toRect();
}

} // namespace

QStringList ChildWindow::section(SaveMode mode, int number) const
{
    SectionWriter writer(kind, number);
    writer.group("Chart settings");
    // At least 1 by 1, since the room is a divisor below.
    const QSize room = m_shell.clientSize().expandedTo({1, 1});
    // place() is the last normal one, so a maximised or minimised window still saves the size to
    // which it returns. The fallback in a room of 900 by 600 is 600 by 400.
    const QRect rect = place().isEmpty() ? QRect({}, room * 2 / 3) : place(); // of one that was never shown
    // For example, 300 in a room 1200 wide is written as 250, and open() makes 200 of it in a room
    // 800 wide.
    writer.key("Left", textOf(rect.left() * wholeRoom / room.width()));
    writer.key("Top", textOf(rect.top() * wholeRoom / room.height()));
    writer.key("Width", textOf(rect.width() * wholeRoom / room.width()));
    writer.key("Height", textOf(rect.height() * wholeRoom / room.height()));
    const QWidget *frame = parentWidget();
    writer.key("WindowState", isMinimised()                   ? "Minimized"
                              : frame && frame->isMaximized() ? "Maximized"
                                                              : "Normal");
    writeSection(writer, mode);
    return writer.lines();
}

void ChildWindow::open(const Section &section, SaveMode mode, const QString &templateName,
                       OpeningReport &report)
{
    // Starts from the present place, so a key that is absent or unreadable leaves its part
    // unchanged.
    QRectF place = this->place();
    QString state;
    const QSizeF room = m_shell.clientSize();
    for (const SectionLine &line : section.lines) {
        if (line.group != u"Chart settings")
            continue;
        const auto take = [&](const char *key, double whole, auto set) {
            if (line.key != QLatin1String(key))
                return;
            if (const std::optional<double> value = platform::parseFloat(line.field(0)))
                (place.*set)(*value * whole / wholeRoom);
            else
                report.badLines << QString("line %1: %2").arg(line.number).arg(line.key);
        };
        // The move functions keep the size, where setLeft would change the width. So the four keys
        // may come in any order.
        take("Left", room.width(), &QRectF::moveLeft);
        take("Top", room.height(), &QRectF::moveTop);
        take("Width", room.width(), &QRectF::setWidth);
        take("Height", room.height(), &QRectF::setHeight);
        if (line.key == u"WindowState")
            state = line.field(0);
    }
    if (QWidget *frame = parentWidget()) {
        // Done before the state is set, while the frame is still a normal window. An empty place,
        // such as one with a width of 0, leaves the frame as it is.
        if (!place.isEmpty())
            frame->setGeometry(reachable(place, room));
        if (state == u"Minimized")
            frame->showMinimized();
        else if (state == u"Maximized")
            frame->showMaximized();
    }
    // Gets the whole section, including the group handled above.
    readSection(section, mode, templateName, report);
}

void ChildWindow::tellWhatATemplateKeeps() const
{
    if (const QStringList names = fileNames(); names.size() > 1)
        tell(QString("Only the settings of the first curve: %1 is used as template")
                 .arg(platform::fileNameOf(names.first())));
}

bool ChildWindow::saveTo(const QString &path, SaveMode mode)
{
    // The file holds this window alone, hence section number 1. After a failure, which the user is
    // told, the caption keeps its former text.
    if (!orComplain(writeChartFile(path, mode, {section(mode, 1)})))
        return false;
    showFileName(path);
    if (mode == SaveMode::Template)
        tellWhatATemplateKeeps();
    return true;
}

void ChildWindow::saveThis(SaveMode mode)
{
    const std::optional<QString> path = m_shell.askChartName(mode);
    if (!path || !saveTo(*path, mode))
        return;
    // A template doesn't keep all of the chart, so saving one leaves the unsaved marks set.
    if (mode == SaveMode::Chart) {
        LocalUnsaved = false;
        // Other windows may hold changes of their own, so the shell's mark is cleared only when
        // there are none.
        if (m_shell.childCount() <= 1)
            m_shell.UnSavedData = false;
    }
    m_shell.offerChartsPath(*path);
}

void ChildWindow::saveThisAsDefaultTemplate()
{
    // Unlike saveThis, this neither touches the unsaved marks nor offers the folder for charts.
    if (const std::optional<QString> path = m_shell.askDefaultTemplate())
        saveTo(*path, SaveMode::Template);
}

} // namespace datamgmt
