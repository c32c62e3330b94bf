/*
 * Edits a copy of the system layout: which tray stands at which place, with which channels and
 * which tray layout. Changes in the fields go into EditLayout, from which the grid and the fields
 * are then shown again, with signals blocked so that showing doesn't count as editing. save()
 * writes the layout to a file, or stores and applies it at once if that file is the one in use.
 * setLayout() applies a layout that is already saved. Both first check the layout itself, and
 * before applying it also compare it with the trays that are active.
 */
#include "formation/windows/setup/pages/systemlayoutpage.h"

#include "formation/core/layoutrules.h"
#include "formation/windows/setup/messages.h"
#include "formation/windows/setup/pages/layoutfiles.h"
#include "formation/windows/setup/setdigoutform.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/tilegrid.h"
#include "widgets/windows/dialog.h"

namespace formation {
namespace {

using formats::TSystemLayout, formats::TTrayPos;

// The end is one past the last channel: a place that starts at channel 1 and ends at 129 is shown
// as "Ch 1 to 128", if numbers are shown as they are stored.
QString channelRange(const TTrayPos &place, const TShellSettings &settings)
{
    return QString("Ch %1 to %2")
        .arg(settings.shownNumber(place.StartChannel))
        .arg(settings.shownNumber(place.endChannel() - 1));
}

widgets::Tile tileOf(const TTrayPos &place, const TShellSettings &settings)
{
    if (!place.inUse())
        return {};
    // The heading is a fifth larger than the normal font, in whole points: 9 becomes 10.8 and so
    // 11.
    return {.lines = {{.text = QString("Tray loc. %1").arg(place.TrayPosNo),
                       .points = int(std::lround(QFont().pointSizeF() * 1.2)),
                       .bold = true},
                      {"Tray Layout:"},
                      {place.TrayLayoutName},
                      {channelRange(place, settings)}}};
}

// Windows takes paths that differ only in case for the same file, so they must not be treated as
// two layouts here.
bool isSamePath(const QString &one, const QString &other)
{
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

} // namespace

SystemLayoutPage::SystemLayoutPage(Shell &shell)
    : m_shell(shell),
      EditLayout(shell.state().layout),
      SystemGrid(new widgets::TileGrid(
          "SystemGrid", TSystemLayout::maxSide * TSystemLayout::maxSide,
          [this](int index) {
              // Tiles are numbered row by row. With 4 columns and 2 rows, index 5 is column 2 of
              // row 2, counted from 1, and from index 8 on the tiles are empty. The layout is read
              // whenever a tile is asked for, so a refresh of the grid is enough after a change.
              const int columns = EditLayout.TrayColumns;
              return index >= columns * EditLayout.TrayRows
                         ? widgets::Tile()
                         : tileOf(EditLayout.at(index % columns + 1, index / columns + 1),
                                  m_shell.settings());
          },
          Qt::AlignLeft))
{
    const QFontMetrics metrics = fontMetrics();
    SystemGrid->setTileSize({metrics.horizontalAdvance("Tvk128FlatPack MM"), metrics.height() * 5});
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(SystemGrid, 1);
    layout->addWidget(
        widgets::column({makeSystemFields(), makePlaceFields(), widgets::stretch,
                         widgets::button("SysOpenBtn", "&Open", [this] { open(); }),
                         widgets::button("SysSaveBtn", "&Save", [this] { save(); }),
                         widgets::button("SetSystemBtn", "Set &Layout", [this] { setLayout(); })}));
    // After the fields are made, as it writes the name into one of them.
    noteFile(formats::systemLayoutPath(shell.settings().SystemPath, EditLayout.SystemLayoutName));
    showSystem();
    connect(SystemGrid, &QTableWidget::currentCellChanged, this, &SystemLayoutPage::showPlace);
    const std::array<QWidget *, 6> fields{SysColSpinEdit,       SysRowSpinEdit,   SysTrayPosSpinEdit,
                                          SysStartChanSpinEdit, SysChansSpinEdit, SysTrayNameComboBox};
    // Entering a field counts as a change, but not when the focus comes back to it from a dialog or a
    // message.
    connect(qApp, &QApplication::focusChanged, this, [this, fields](QWidget *, QWidget *entered) {
        // m_lastField changes only when one of the six fields is entered. Going from the columns
        // to a button and back to the columns is thus no change, while going on to the rows is
        // one.
        if (std::ranges::find(fields, entered) != fields.end())
            SystemModified |= std::exchange(m_lastField, entered) != entered;
    });
}

QWidget *SystemLayoutPage::makeSystemFields()
{
    auto *system = new widgets::Form;
    SysNameEdit = system->add("System layout:", widgets::readOnlyField("SysNameEdit"));
    SysColSpinEdit =
        system->add("&Columns:", widgets::spinBox("SysColSpinEdit", 1, TSystemLayout::maxSide, 4));
    SysRowSpinEdit = system->add("&Rows:", widgets::spinBox("SysRowSpinEdit", 1, TSystemLayout::maxSide, 4));
    TraySWComboBox = system->add(
        "S&witch configuration:",
        widgets::choice("TraySWComboBox",
                        {"No tray switch", "128 ch combined tray switch ", "128 ch combined w. iButton",
                         "32-256 ch tray w. delay", "64 ch combined tray switch "}));
    system->add({}, widgets::button("SetDigOutBtn", "Set &digital output", [this] { editOutputs(); }));
    // A new size changes which places the grid shows, so everything is shown again. showSystem()
    // blocks the signals of these two boxes, or setting their values would lead back here.
    for (const auto &[edit, side] : {std::pair(SysColSpinEdit, &TSystemLayout::TrayColumns),
                                     std::pair(SysRowSpinEdit, &TSystemLayout::TrayRows)})
        connect(edit, &QSpinBox::valueChanged, this, [this, side](int count) {
            EditLayout.*side = quint16(count);
            SystemModified = true;
            showSystem();
        });
    connect(TraySWComboBox, &QComboBox::activated, this, [this](int index) {
        // The position in the list is the stored value, so the texts have to stay in the order of
        // TraySwitchType.
        EditLayout.TraySwitch = formats::TraySwitchType(index);
        SystemModified = true;
    });
    return system;
}

QWidget *SystemLayoutPage::makePlaceFields()
{
    auto *place = new widgets::Form;
    SysTrayPosSpinEdit = place->add("&ID number:", widgets::spinBox("SysTrayPosSpinEdit", 0, 256, 0));
    constexpr int lastChannel = 65535;
    // Channels can be shown with an offset, and this is the number shown for channel 1. If it is
    // 101, the box runs from 101 to 65635, and taking off 100 gives 1 to 65535 again, which fits
    // the 16 bits of StartChannel.
    const int first = int(m_shell.settings().shownNumber(1));
    SysStartChanSpinEdit = place->add(
        "Start C&hannel:", widgets::spinBox("SysStartChanSpinEdit", first, first - 1 + lastChannel, first));
    SysChansSpinEdit = place->add("&Number of channels:", widgets::spinBox("SysChansSpinEdit", 0, 256, 0));
    SysChansEdit = place->add("Channel range:", widgets::readOnlyField("SysChansEdit"));
    SysTrayNameComboBox =
        place->add("Layout configuration &file:", widgets::choice("SysTrayNameComboBox", {}, -1));
    place->add({}, widgets::button("SystemDropPosBtn", "Clear &pos.", [this] {
                   // Only the ID number is cleared. The channels and the tray layout of the place
                   // stay in EditLayout.
                   changePlace([](TTrayPos &cleared) { cleared.TrayPosNo = 0; });
               }));
    for (const auto &[edit, field, offset] : {std::tuple(SysTrayPosSpinEdit, &TTrayPos::TrayPosNo, 0),
                                              {SysStartChanSpinEdit, &TTrayPos::StartChannel, first - 1},
                                              {SysChansSpinEdit, &TTrayPos::Channels, 0}})
        connect(edit, &QSpinBox::valueChanged, this, [this, field, offset](int value) {
            changePlace([=](TTrayPos &changed) { changed.*field = quint16(value - offset); });
        });
    connect(SysTrayNameComboBox, &QComboBox::activated, this, &SystemLayoutPage::chooseTrayLayout);
    return widgets::group("Tray location", place);
}

void SystemLayoutPage::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    // Spontaneous events come from the window system, for example when a minimized window is
    // restored. The list of files is read again only when the program itself shows the page.
    if (event->spontaneous())
        return;
    SysTrayNameComboBox->clear();
    for (const QString &file :
         platform::findFiles(formats::trayLayoutFolder(m_shell.settings().SystemPath), "*.QTD"))
        SysTrayNameComboBox->addItem(platform::baseNameOf(file));
    // Clearing the list has lost its selection, so the tray layout of the current place is looked
    // up again.
    showPlace();
}

// Gives the place itself and not a copy, so changes through the reference go straight into
// EditLayout. Without a current cell the grid answers -1, which is taken as the first one; the
// layout counts from 1.
TTrayPos &SystemLayoutPage::currentPlace()
{
    return EditLayout.at(std::max(SystemGrid->currentColumn(), 0) + 1,
                         std::max(SystemGrid->currentRow(), 0) + 1);
}

void SystemLayoutPage::showSystem()
{
    // Setting the values would otherwise call this method again and set SystemModified, even for a
    // layout that was just opened. The tray switch needs no blocker, since activated comes from
    // the user only.
    const QSignalBlocker quietColumns(SysColSpinEdit), quietRows(SysRowSpinEdit);
    SysColSpinEdit->setValue(EditLayout.TrayColumns);
    SysRowSpinEdit->setValue(EditLayout.TrayRows);
    TraySWComboBox->setCurrentIndex(int(EditLayout.TraySwitch));
    SystemGrid->arrange(EditLayout.TrayColumns, EditLayout.TrayRows);
    SystemGrid->refresh();
    showPlace();
}

void SystemLayoutPage::showPlace()
{
    const TTrayPos &place = currentPlace();
    const TShellSettings &settings = m_shell.settings();
    for (const auto &[edit, value] : {std::pair(SysTrayPosSpinEdit, int(place.TrayPosNo)),
                                      {SysStartChanSpinEdit, int(settings.shownNumber(place.StartChannel))},
                                      {SysChansSpinEdit, int(place.Channels)}}) {
        // Without it, setting the value would pass through changePlace() and mark the layout as
        // modified each time another cell is selected.
        const QSignalBlocker quiet(edit);
        edit->setValue(value);
    }
    SysChansEdit->setText(channelRange(place, settings));
    // The comparison ignores case. A layout whose file isn't in the list gives -1, which leaves
    // the box empty while the name stays in the place.
    SysTrayNameComboBox->setCurrentIndex(
        SysTrayNameComboBox->findText(place.TrayLayoutName, Qt::MatchFixedString));
}

// The one way for the fields of a place to change it. Showing the place again afterwards also
// updates what depends on the change, such as the channel range.
void SystemLayoutPage::changePlace(const std::function<void(TTrayPos &)> &change)
{
    change(currentPlace());
    SystemModified = true;
    SystemGrid->refresh();
    showPlace();
}

void SystemLayoutPage::chooseTrayLayout()
{
    const QString name = SysTrayNameComboBox->currentText();
    changePlace([&](TTrayPos &changed) {
        changed.TrayLayoutName = name;
        // Takes the number of channels from the chosen tray layout, in place of what was entered
        // before. It can still be changed by hand afterwards.
        changed.Channels = formats::GetLayoutChannels(m_shell.settings().SystemPath, name);
    });
}

void SystemLayoutPage::editOutputs()
{
    TSetDigOutForm form(m_shell, EditLayout.DigOutOption, this);
    if (!widgets::runModal(form))
        return;
    // Compared before the new value is taken over, since afterwards the two would be equal.
    // Pressing OK without a change leaves SystemModified as it was.
    SystemModified |= form.DigOutOption() != EditLayout.DigOutOption;
    EditLayout.DigOutOption = form.DigOutOption();
}

void SystemLayoutPage::open()
{
    if (SystemModified && !widgets::mayLose("System layout", "Open"))
        return;
    const auto path = chooseSystemLayoutToOpen(this, m_shell.settings());
    if (!path)
        return;
    if (!platform::fileExists(*path))
        return complain("Fatal problem: cannot find system layout");
    const auto read = formats::readSystemLayout(m_shell.settings().SystemPath, *path);
    if (read) {
        // Replaced only after a successful read, so a failed one leaves the layout shown so far.
        // noteFile() has to follow, because it writes the file's name into the new layout.
        EditLayout = read->layout;
        noteFile(*path);
        // An incomplete layout is shown all the same, so that it can be completed. As it counts as
        // modified, setLayout() refuses it until it has been saved.
        SystemModified = !read->complete; // the program couldn't start from this file
        showSystem();
    }
    if (!read || !read->complete)
        complain("Fatal problem: unsuccesfull read of system layout");
}

void SystemLayoutPage::noteFile(const QString &path)
{
    m_path = path;
    EditLayout.SystemLayoutName = platform::fileNameOf(path);
    SysNameEdit->setText(EditLayout.SystemLayoutName);
}

// Combined comes from the tray layout files, which may have changed since the places were filled.
// It is therefore read again right before CheckActiveTrayPos() gets the layout.
void SystemLayoutPage::readCombined()
{
    for (auto &column : EditLayout.places) {
        for (TTrayPos &place : column) {
            if (place.inUse())
                place.Combined = formats::GetCombined(m_shell.settings().SystemPath, place.TrayLayoutName);
        }
    }
}

bool SystemLayoutPage::requireSoundLayout(const QString &consequence)
{
    // One number can stand for several faults. Each gets its own message, ending in what it
    // prevents, and 0 means that there are none.
    const quint8 faults = formats::CheckSystemLayout(EditLayout, m_shell.settings().SystemPath);
    for (const QString &fault : layoutFaults(faults))
        complain(fault + consequence);
    return faults == 0;
}

bool SystemLayoutPage::requireUntouchedTrays(const QString &consequence)
{
    readCombined();
    const quint8 changes = CheckActiveTrayPos(m_shell.state(), EditLayout);
    for (const QString &change : trayPosChanges(changes))
        complain(change + consequence);
    return changes == 0;
}

void SystemLayoutPage::save()
{
    const QString consequence = " Cannot be saved!";
    if (!requireSoundLayout(consequence))
        return;
    const auto path = chooseSystemLayoutToSave(this, m_shell.settings(), SysNameEdit->text());
    if (!path)
        return;
    // The name comes from the running layout and not from the one being edited, since another file
    // may have been opened here meanwhile.
    const QString current =
        formats::systemLayoutPath(m_shell.settings().SystemPath, m_shell.state().layout.SystemLayoutName);
    // The file in use can't be saved without being applied too, or the running system would differ
    // from its own file. So the active trays are checked, and the storing is left to
    // applyLayout().
    if (isSamePath(*path, current)) {
        if (requireUntouchedTrays(consequence)
            && confirmCarefully(
                "You are about to save the current system layout. Modifications will be applied "
                "immediately. Do you want to save and set?")) {
            // Before apply(), because the layout that is handed over carries the name.
            noteFile(*path);
            apply(FormationSystem::LayoutFile::ToBeStored);
        }
        return;
    }
    if (const auto saved = formats::saveSystemLayout(*path, EditLayout); !saved)
        return complain(saved.error());
    noteFile(*path);
    SystemModified = false;
}

void SystemLayoutPage::setLayout()
{
    const QString consequence = " Cannot be set!";
    if (!requireSoundLayout(consequence))
        return;
    // The program starts from the file of that name in its own folder.
    const QString folder = formats::systemLayoutFolder(m_shell.settings().SystemPath);
    // A layout that was saved to another folder has to be saved into the program's own folder
    // before it can be set.
    if (SystemModified || !isSamePath(platform::folderOf(m_path), folder))
        return inform("SystemLayout must be saved first.");
    if (requireUntouchedTrays(consequence)
        && confirmCarefully("Are you sure you want to set the system layout?"))
        apply(FormationSystem::LayoutFile::IsStored);
}

void SystemLayoutPage::apply(FormationSystem::LayoutFile file)
{
    // The answer may come when the page is already closed; the QPointer is null then, and only the
    // message for a failure remains. SystemModified is cleared on success alone, so after a
    // failure the layout still counts as unsaved if it did before.
    m_shell.system().applyLayout(EditLayout, file, [page = QPointer(this)](const Result<void> &applied) {
        if (page && applied)
            page->SystemModified = false;
        if (!applied)
            complain(applied.error());
    });
}

} // namespace formation
