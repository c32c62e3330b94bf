#include "nettools/nettest/windows/fileforms.h"

#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"
#include "widgets/windows/filedialogs.h"

#include <QProgressBar>

namespace nettest {
namespace {

using namespace widgets;
using records::remote::FileKind;

struct FileType {
    const char *caption;
    const char *filter;
};

const std::map<FileKind, FileType> fileTypes = {
    {FileKind::ActiveData,
     {"1: Active (numerical extension only, i.e. data files)", "Active data files (*.*)"}},
    {FileKind::ArchivedData,
     {"2: Archive (numerical extension only, i.e. data files)", "Archive data files (*.*)"}},
    {FileKind::Procedure, {"3: Procedur (*.000)", "Test procedures (*.000)"}},
    {FileKind::UserFunction, {"4: TvkUserFunctions (*.DLL)", "TvkUserFunctions (*.DLL)"}},
    {FileKind::CanProfile, {"5: CAN (*.CAN and *.DBC)", "CAN (*.CAN *.DBC)"}},
    {FileKind::FraSetup, {"6: FRA (*.FRA and *.modulab)", "FRA (*.FRA *.modulab)"}},
    {FileKind::Waveform, {"7: Waveforms (*.QWF)", "Waveforms (*.QWF)"}},
    {FileKind::SystemEventLog, {"8: SysEvent.log", "SysEvents (*.log)"}}};

QComboBox *typeChoice(FileKind first, FileKind last)
{
    QComboBox *types = choice("FileTypeBox", {});
    for (const auto &[kind, type] : fileTypes) {
        if (kind >= first && kind <= last)
            types->addItem(type.caption, int(kind));
    }
    return types;
}

FileKind chosenIn(const QComboBox *types)
{
    return FileKind(types->currentData().toInt());
}

int indexIn(const QComboBox *types, FileKind kind)
{
    return types->findData(int(kind));
}

void addClose(Dialog &dialog)
{
    dialog.setEscapeButton(dialog.addButton(
        "CloseBtn", "Close", [&dialog] { dialog.reject(); }, QDialogButtonBox::RejectRole));
}

} // namespace

// Up to 65,535 files, which arrive one by one.
class TFileListingForm::Model : public TableModel
{
public:
    Model()
        : TableModel({{.title = "File name",
                       .cell = [this](int row) { return m_entries[row].name; },
                       .widest = QString(26, u'M')},
                      {.title = "Size",
                       .cell = [this](int row) { return sizeText(m_entries[row].size); },
                       .alignment = Qt::AlignRight,
                       .widest = "8,888,888,888"},
                      {.title = "Date",
                       .cell = [this](int row) { return dateText(m_entries[row]); },
                       .widest = "88/88/8888"}})
    {}

    void begin(int files)
    {
        refresh(0);
        m_entries.assign(std::max(files, 1), {});
        refresh(int(m_entries.size()));
    }

    void set(int index, const RemoteFiles::Entry &entry)
    {
        if (index < std::ssize(m_entries)) {
            m_entries[index] = entry;
            refreshRow(index);
        }
    }

private:
    static QString sizeText(qint64 size)
    {
        return size == 0 ? QString() : platform::formatMask(u"#,##0", double(size));
    }

    static QString dateText(const RemoteFiles::Entry &entry)
    {
        if (entry.name.isEmpty())
            return {};
        return platform::dateText(platform::dateOf(records::remote::fromUnixTime(entry.written)));
    }

    std::vector<RemoteFiles::Entry> m_entries;
};

TFileListingForm::TFileListingForm(RemoteFiles &files, QWidget *parent)
    : Dialog("FileListingForm", "File Listing", parent), m_model(new Model)
{
    QComboBox *types = typeChoice(FileKind::ActiveData, FileKind::Waveform);
    types->setItemText(indexIn(types, FileKind::Procedure), "3: Procedur (*.000 and *.999)");
    add(row({types,
             button("GetListBtn", "Get List", [&files, types] { files.RequestFileListing(chosenIn(types)); }),
             stretch}));
    showAllColumns(*add(tableView("FileGrid", m_model), 1), 14);
    addClose(*this);
    files.onListingBegun = std::bind_front(&Model::begin, m_model);
    files.onListed = std::bind_front(&Model::set, m_model);
}

void TFileListingForm::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        m_model->begin(0);
    Dialog::showEvent(event);
}

TFileTransferForm::TFileTransferForm(Direction direction, RemoteFiles &files, QWidget *parent)
    : Dialog(direction == Send ? "FileSendForm" : "FileGetForm", direction == Send ? "File Send" : "File Get",
             parent),
      m_direction(direction),
      m_files(files)
{
    auto *form = add(new Form);
    m_types = form->add("File type", direction == Send
                                         ? typeChoice(FileKind::Procedure, FileKind::Waveform)
                                         : typeChoice(FileKind::ActiveData, FileKind::SystemEventLog));
    m_file = form->add("File", readOnlyField("FileEdit"));
    auto *progress = add(new QProgressBar);
    progress->setObjectName("ProgressBar");
    progress->setValue(0);
    if (direction == Send)
        files.onSendProgress = [progress](int percent) { progress->setValue(percent); };
    else
        progress->setTextVisible(false); // the size of what comes is not known
    addButton("TransferBtn", direction == Send ? "Select file and send" : "Get file", [this] { transfer(); });
    addClose(*this);
}

void TFileTransferForm::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        m_types->setCurrentIndex(indexIn(m_types, FileKind::Procedure));
    Dialog::showEvent(event);
}

void TFileTransferForm::transfer()
{
    const FileKind kind = chosenIn(m_types);
    const FileRequest request{.title = windowTitle(),
                              .filters = {fileTypes.at(kind).filter, "All files (*)"}};
    const auto path = m_direction == Send ? chooseFileToOpen(this, request) : chooseFileToSave(this, request);
    if (!path)
        return;
    m_file->setText(platform::fileNameOf(*path));
    if (m_direction == Send)
        m_files.InitSendFile(kind, *path);
    else
        m_files.InitGetFile(kind, *path);
}

} // namespace nettest
