/*
 * Finds out which system the program works with and lets the operator set one up.
 * InitializeSystem() takes folder and name from the root configuration, asks for what is missing
 * or no longer on disk, and returns the paths. The dialog then edits a SystemSetup for such paths:
 * the constructor fills the fields, typed() reads them back, and store() hands them to
 * setUpSystem() on OK. Faults come back as results, and an empty text marks a cancelled question.
 */
#include "calibration/windows/setup/setupsystform.h"

#include "calibration/core/start/startup.h"
#include "calibration/windows/messages.h"
#include "formats/config/defaults.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/network/ethernet.h"
#include "records/sharedtable.h"
#include "records/system.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QApplication>

namespace calibration {
namespace {

constexpr int mostBoards = 63;

// Until it passes, or the operator cancels.
std::optional<QString> askChecked(const QString &title, const QString &prompt, QString proposal,
                                  Result<void> (*check)(const QString &))
{
    for (;;) {
        const auto typed = platform::askText(title, prompt, proposal);
        if (!typed)
            return std::nullopt;
        // The checked text becomes the next proposal, so a refused entry can be corrected and
        // needn't be typed again. Closing backslashes go first: "C:\Trevik\" is checked and
        // returned as "C:\Trevik".
        proposal = typed->trimmed();
        while (proposal.endsWith(u'\\'))
            proposal.chop(1);
        const auto checked = check(proposal);
        if (checked)
            return proposal;
        complain(checked.error());
    }
}

// Gives -1 for an unknown type, which leaves the combo box without a selection; typed() turns that
// back into -1.
int indexOf(int systemType)
{
    const auto found = std::ranges::find(systemTypes(), systemType, &SystemTypeName::type);
    return found == systemTypes().end() ? -1 : int(found - systemTypes().begin());
}

} // namespace

Result<Paths> InitializeSystem()
{
    constexpr char title[] = "Trevik System Setup";
    const bool isNew = !isSystemSetUp();
    formats::RootConfig root;
    if (!isNew) {
        const auto known = formats::readIncompleteRootConfig();
        if (!known)
            return failure(known.error());
        root = *known;
    }
    // Kept as read, to tell at the end whether the answers changed the system's folder.
    const formats::RootConfig known = root;
    if (root.rootFolder.isEmpty() || !platform::folderExists(root.rootFolder)) {
        const auto folder =
            askChecked(title, "Enter the base folder of the installation", "C:\\Trevik", checkRootFolder);
        // Cancelling ends in a failure without text, which a caller can tell from a real fault.
        if (!folder)
            return failure({});
        root.rootFolder = *folder;
    }
    // Tested after the root folder is settled, since the system's folder is looked for with it. A
    // name whose folder is gone is proposed again.
    if (root.systemName.isEmpty() || !platform::folderExists(root.systemFolder())) {
        const auto name = askChecked(title, "Enter the system's name", root.systemName, checkSystemName);
        if (!name)
            return failure({});
        root.systemName = *name;
    }
    const Paths paths{root.rootFolder, root.systemFolder(), root.systemName};
    // A first installation doesn't take over a folder that is already there.
    if (isNew && platform::folderExists(paths.SystemPath))
        return failure(u'"' + paths.SystemPath + "\" already exists.");
    // A system that must be set up first is named there when that is done.
    const bool isNamed = known.systemFolder() == root.systemFolder();
    // Written only if the folder differs from the one read. If writing fails, that failure is
    // returned in place of the paths.
    if (!isNamed && !needsSetup(paths))
        return formats::writeRootConfig(root).map([&] { return paths; });
    return paths;
}

TSetupSystForm::TSetupSystForm(const Paths &paths, const SystemSetup &setup)
    : Dialog("TSetupSystForm", "System Setup: " + paths.SystemID), m_paths(paths)
{
    add(widgets::group("Hardware", makeHardware(setup)));
    add(widgets::group("Identity", makeIdentity(setup)));
    addOkCancel([this] { return store(); });
}

QWidget *TSetupSystForm::makeHardware(const SystemSetup &setup)
{
    QStringList types;
    for (const SystemTypeName &each : systemTypes())
        types << QString("%1 - %2").arg(each.type).arg(each.name);
    auto *form = new widgets::Form;
    m_type = form->add("System &type:", widgets::choice("SystemTypeCombo", types, indexOf(setup.SystemType)));
    m_boards =
        form->add("Controller &boards:", widgets::spinBox("BoardsSE", 1, mostBoards, setup.ChanContBrd));
    m_channels = form->add("&Channels:",
                           widgets::spinBox("ChannelsSE", 1, records::channelMapSize, setup.MaxChannels));
    m_auxBoards = form->add("&Auxiliary input boards:",
                            widgets::spinBox("AuxBoardsSE", 0, mostBoards, setup.AddInputBrd));
    m_adapter = form->add("&Network adapter:", widgets::choice("AdapterCombo", {}));
    listAdapters(setup.Net_Adapter_Name);
    // Once the system has settings, its hardware is fixed and these rows are locked. The network
    // adapter and the identity can still be changed.
    for (QWidget *field : std::initializer_list<QWidget *>{m_type, m_boards, m_channels, m_auxBoards})
        form->setRowEnabled(field, !hasSettings(m_paths));
    // Connected after the fields are filled, so that opening the dialog doesn't replace the stored
    // number of channels with a computed one.
    connect(m_type, &QComboBox::currentIndexChanged, this, &TSetupSystForm::followHardware);
    connect(m_boards, &QSpinBox::valueChanged, this, &TSetupSystForm::followHardware);
    return form;
}

QWidget *TSetupSystForm::makeIdentity(const SystemSetup &setup)
{
    auto *form = new widgets::Form;
    const formats::TesterIdentity &identity = setup.identity;
    m_customer = form->add("C&ustomer:", widgets::textField("CustomerEdit", identity.customer));
    m_series = form->add("S&eries:", widgets::textField("SeriesEdit", identity.series));
    m_job = form->add("&Job number:", widgets::textField("JobEdit", identity.job));
    m_serial = form->add("&Serial number:", widgets::textField("SerialEdit", identity.serial));
    return form;
}

// One that isn't plugged in now stays the system's.
void TSetupSystForm::listAdapters(const QString &stored)
{
    // The visible text is for the operator; the item's data holds the bare name, and that is what
    // typed() stores.
    m_adapter->addItem("(none)", QString());
    for (const platform::Adapter &adapter :
         platform::listAdapters().value_or(std::vector<platform::Adapter>())) {
        // Other kinds of adapter are left out unless one is the stored choice. If the listing
        // fails, the loop has nothing to go through and the stored name is still offered below.
        if (adapter.isEthernet || adapter.name == stored)
            m_adapter->addItem(adapter.name + ", " + adapter.description, adapter.name);
    }
    if (m_adapter->findData(stored) < 0)
        m_adapter->addItem(stored, stored);
    m_adapter->setCurrentIndex(m_adapter->findData(stored));
}

// As many channels as the boards have room for.
void TSetupSystForm::followHardware()
{
    // With 8 positions per board and 4 boards this gives 32. The spin box holds the result within
    // its own limits, and the operator can still change it until type or boards change again.
    const int perBoard = formats::positionsPerBoard(typed().SystemType);
    m_channels->setValue(m_boards->value() * perBoard);
}

SystemSetup TSetupSystForm::typed() const
{
    // The index is a place in systemTypes(), not the type's number, so it is looked up there.
    // Without a selection the type is -1.
    const int type = m_type->currentIndex();
    return {.SystemType = type < 0 ? -1 : systemTypes()[std::size_t(type)].type,
            .ChanContBrd = m_boards->value(),
            .MaxChannels = m_channels->value(),
            .AddInputBrd = m_auxBoards->value(),
            .Net_Adapter_Name = m_adapter->currentData().toString(),
            .identity = {.customer = m_customer->text().trimmed(),
                         .series = m_series->text().trimmed(),
                         .job = m_job->text().trimmed(),
                         .serial = m_serial->text().trimmed(),
                         .software = "Trevik Software version: " + QApplication::applicationVersion()}};
}

bool TSetupSystForm::store()
{
    // On failure the answer is false, so the entries aren't taken as stored.
    const auto stored = setUpSystem(m_paths, typed());
    if (!stored)
        complain(stored.error());
    return stored.has_value();
}

} // namespace calibration
