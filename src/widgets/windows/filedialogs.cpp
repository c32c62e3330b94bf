#include "widgets/windows/filedialogs.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/places.h"

#include <QFileDialog>
#include <QFileIconProvider>
#include <QHeaderView>
#include <QLineEdit>
#include <QRegularExpression>
#include <QSettings>
#include <QTreeView>

namespace widgets {
namespace {

FileChooser &hook()
{
    static FileChooser chooser;
    return chooser;
}

// Or Qt looks at the last folders of all this user's programs, one of which may be on a share that hangs.
// Each dialog writes them anew when it goes.
void forgetLastFolders()
{
    QSettings settings(QSettings::UserScope, "QtProject");
    for (const char *key : {"lastVisited", "history", "shortcuts"})
        settings.remove(QString("FileDialog/") + key);
}

// Also takes a path that is typed in its stored form, and a file's name without its ending, dots or not.
class FileDialog final : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

    bool endsAsFilter = false;

    void accept() override
    {
        if (auto *field = findChild<QLineEdit *>("fileNameEdit"); field && !field->text().isEmpty())
            field->setText(acceptMode() == AcceptSave ? nameToSave(meantBy(field->text()))
                                                      : meantBy(field->text()));
        QFileDialog::accept();
    }

private:
    QString nameToSave(const QString &name)
    {
        if (endsAsFilter)
            chooseTypeOf(name);
        // The base class asks about a file only by the very name that the disk has for it. The folder stays
        // out of it: after a "No" another one may be opened.
        const QString whole = withEnding(name);
        return platform::fileExists(directory().filePath(whole)) ? asOnDisk(whole) : whole;
    }

    QString asOnDisk(const QString &name) const
    {
        const QString path = platform::nativePath(directory().filePath(name));
        return name.contains(u'/') ? path : directory().relativeFilePath(path);
    }

    void chooseTypeOf(const QString &name)
    {
        const auto lists = [&](const QString &filter) {
            return std::ranges::any_of(endingsIn(filter), [&](const QString &ending) {
                return name.endsWith(ending, Qt::CaseInsensitive);
            });
        };
        const QStringList filters = nameFilters();
        const auto typed = std::ranges::find_if(filters, lists);
        if (typed != filters.end() && !lists(selectedNameFilter()))
            selectNameFilter(*typed);
    }

    QString meantBy(const QString &typed) const
    {
        const QString name = typed.contains(u'\\') ? nativeName(typed) : typed;
        if (acceptMode() == AcceptSave)
            return name;
        QStringList names(name);
        for (const QString &ending : endingsIn(selectedNameFilter()))
            names << name + ending;
        const auto isThere = [this](const QString &each) { return directory().exists(each); };
        auto found = std::ranges::find_if(names, isThere);
        if (found == names.end()) {
            std::ranges::transform(names, names.begin(),
                                   [this](const QString &each) { return asOnDisk(each); });
            found = std::ranges::find_if(names, isThere);
        }
        return found == names.end() ? name : *found;
    }

    QString nativeName(const QString &stored) const
    {
        const bool isAbsolute = stored.startsWith(u'\\') || stored.indexOf(u':') == 1;
        return platform::nativePath(isAbsolute ? stored : directory().filePath(stored));
    }

    // The base class takes the "2V" of "Cell 4.2V" for an ending.
    QString withEnding(const QString &name) const
    {
        const auto isThere = [&](const QString &ending) {
            return name.endsWith(ending, Qt::CaseInsensitive);
        };
        const QStringList endings = endingsIn(selectedNameFilter());
        if ((defaultSuffix().isEmpty() && !endsAsFilter) || endings.isEmpty()
            || std::ranges::any_of(endingsIn(nameFilters().join(u' ')), isThere)
            || QFileInfo(directory(), name).isDir())
            return name;
        return name + (endsAsFilter ? endings.first() : u'.' + defaultSuffix());
    }

    static QStringList endingsIn(const QString &filters)
    {
        static const QRegularExpression ending("\\*(\\.\\w+)");
        QStringList endings;
        for (const QRegularExpressionMatch &match : ending.globalMatch(filters))
            endings << match.captured(1);
        return endings;
    }
};

// By itself the toolkit reads each file whose name doesn't tell its type. There may be thousands, and nothing
// else happens meanwhile.
class IconsByName final : public QFileIconProvider
{
public:
    using QFileIconProvider::icon;

    QIcon icon(const QFileInfo &file) const override
    {
        if (!file.isFile() || file.isSymLink())
            return QFileIconProvider::icon(file);
        QIcon &known = m_icons[file.suffix()];
        if (known.isNull())
            known = QFileIconProvider::icon(QFileInfo(":/none." + file.suffix()));
        if (known.isNull())
            known = icon(File);
        return known;
    }

    // Nobody sees it, but a file without one isn't listed.
    QString type(const QFileInfo &) const override { return "File"; }

private:
    mutable QHash<QString, QIcon> m_icons; // by the ending
};

// The column of types goes: a desktop takes a procedure for an HTML document, and the names tell the type.
void showWholeDates(QFileDialog &dialog)
{
    constexpr QSize firstSize(760, 460);
    constexpr int typeColumn = 2;
    dialog.resize(dialog.size().expandedTo(firstSize));
    if (auto *files = dialog.findChild<QTreeView *>("treeView")) {
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        files->hideColumn(typeColumn);
    }
}

struct Beginning {
    QString folder, file; // no file: none is proposed
};

// A folder that isn't there, or not yet, gives way to the nearest one above it.
Beginning beginningAt(const QString &start)
{
    const QString path = platform::nativePath(start);
    const bool isFile = !start.endsWith(u'\\') && !platform::folderExists(path);
    QString folder = isFile ? platform::folderOf(path) : path;
    while (!platform::folderExists(folder) && folder != platform::folderOf(folder))
        folder = platform::folderOf(folder);
    return {folder, isFile ? platform::fileNameOf(path) : QString()};
}

QStringList choose(QWidget *parent, const FileRequest &request, QFileDialog::FileMode mode)
{
    if (hook())
        return hook()(request);

    const QList<QUrl> offered = places();
    const Beginning beginning = beginningAt(request.start.isEmpty() ? "C:\\" : request.start);
    forgetLastFolders();
    IconsByName icons;
    FileDialog dialog(parent, request.title, beginning.folder);
    dialog.setObjectName("fileDialog");
    dialog.setOption(QFileDialog::DontUseNativeDialog); // a desktop's own would run a loop that doesn't poll
    dialog.setIconProvider(&icons);                     // a desktop's own doesn't take it
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !request.confirmOverwrite);
    dialog.setFileMode(mode);
    dialog.setAcceptMode(mode == QFileDialog::AnyFile ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setSidebarUrls(offered);
    dialog.setDefaultSuffix(request.defaultSuffix);
    dialog.endsAsFilter = request.endsAsFilter;
    if (!request.filters.isEmpty())
        dialog.setNameFilters(request.filters);
    if (request.filterIndex)
        dialog.selectNameFilter(request.filters.value(*request.filterIndex));

    showWholeDates(dialog);
    if (!beginning.file.isEmpty())
        dialog.selectFile(beginning.file);

    if (!runModal(dialog))
        return {};
    if (request.filterIndex)
        *request.filterIndex = int(dialog.nameFilters().indexOf(dialog.selectedNameFilter()));
    QStringList chosen = dialog.selectedFiles();
    std::ranges::transform(chosen, chosen.begin(), platform::storedPath);
    return chosen;
}

std::optional<QString> firstOf(const QStringList &paths)
{
    return paths.isEmpty() ? std::nullopt : std::optional(paths.front());
}

} // namespace

std::optional<QString> chooseFileToOpen(QWidget *parent, const FileRequest &request)
{
    return firstOf(choose(parent, request, QFileDialog::ExistingFile));
}

QStringList chooseFilesToOpen(QWidget *parent, const FileRequest &request)
{
    return choose(parent, request, QFileDialog::ExistingFiles);
}

std::optional<QString> chooseFileToSave(QWidget *parent, const FileRequest &request)
{
    return firstOf(choose(parent, request, QFileDialog::AnyFile));
}

std::optional<QString> chooseFolder(QWidget *parent, const FileRequest &request)
{
    return firstOf(choose(parent, request, QFileDialog::Directory));
}

FileChooser setFileChooser(FileChooser chooser)
{
    return std::exchange(hook(), std::move(chooser));
}

} // namespace widgets
