/*
 * Carries out the setup window's commands: saving the channel assignment, moving a setup to and
 * from a file, filling in standard lists and copying between positions. Files and standard lists
 * go through the draft or the edited page. The copy commands check the operator's answer first and
 * then leave the work to copyFrom or copyTo. A cancelled dialog ends its command without a change.
 */
#include "engine/devices/smbsetup/setupwindow.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/devices/smbsetup/smbfile.h"
#include "engine/devices/smbsetup/standardlists.h"
#include "formats/typedlist.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/windows/filedialogs.h"

namespace engine::devices::smb {
namespace {

widgets::FileRequest smbFileRequest()
{
    // The folder is created first so that the dialog can start in it. If that fails, the operator
    // is warned and the dialog is still offered.
    const QString folder = base::shared().paths.TrevikPath + "\\SMB";
    orWarn(platform::makeFolders(folder));
    return {.start = folder, .filters = {"SMB files (*.SMB)", "All files (*.*)"}, .defaultSuffix = "SMB"};
}

} // namespace

void SetupWindow::saveAssignment()
{
    for (const Place place : saveAssignments(m_assignments))
        releasePlace(place);
    // Reads the wiring back instead of keeping the edited rows, since saveAssignments skips
    // channels that hold a test. Setting both members to the same rows leaves no difference
    // between saved and edited.
    m_savedAssignments = m_assignments = currentAssignments(boards());
    m_assignModel->refresh(int(m_assignments.size()));
}

void SetupWindow::importSetup()
{
    if (const std::optional<QString> path = widgets::chooseFileToOpen(this, smbFileRequest())) {
        orWarn(platform::IniFile::load(*path).map([this](const platform::IniFile &file) {
            // Starts from the present draft, so a setting that readSmbFile doesn't touch keeps its
            // value.
            PositionDraft imported = draft();
            readSmbFile(file, imported);
            showDraft(imported);
        }));
    }
}

void SetupWindow::exportSetup()
{
    if (const std::optional<QString> path = widgets::chooseFileToSave(this, smbFileRequest()))
        orWarn(smbFileOf(draft(), m_mostExported).and_then([&](const platform::IniFile &file) {
            return file.save(*path);
        }));
}

void SetupWindow::fillStandard(ListKind kind)
{
    editedPage()->setRows(standardRows(kind));
}

void SetupWindow::askCopyFrom()
{
    if (!editedPage())
        return;
    const ListKind kind = editedKind();
    QString question = "Enter the SMB position to copy from.";
    if (std::ssize(m_assignments) > records::smbPositionsPerBoard) {
        // Positions are numbered from 1 through all modules. With 8 positions on each, say, module
        // 2 would have 9 to 16.
        const int first = m_place.board * records::smbPositionsPerBoard;
        question += QString(" Module %1 has %2 to %3.")
                        .arg(m_place.board + 1)
                        .arg(first + 1)
                        .arg(first + records::smbPositionsPerBoard);
    }
    const std::optional<QString> answer =
        platform::askText(kind == ListKind::Header ? "Copy SMB Header Setup" : copyTitle(), question);
    if (!answer)
        return;
    const std::optional<int> number = platform::parseInt(*answer);
    if (!number)
        return warn("Invalid entry");
    if (*number < 1 || *number > std::ssize(m_assignments))
        return warn("Invalid SMB position");
    // The operator's number counts from 1 and rows count from 0, so 1 is the first position of the
    // first module.
    copyFrom(placeOfRow(*number - 1), kind);
}

void SetupWindow::askCopyTo()
{
    const Assignment source = currentAssignment();
    if (!source.channel || source.isInUse)
        return warn("Only the position of a channel that is assigned and not in use can be copied.");
    const std::optional<QString> channels =
        platform::askText(QString("Copy SMB Position Setup from SB Module %1 SB Position %2")
                              .arg(m_module->text(), m_position->text()),
                          "Enter the channels to copy to.");
    if (!channels)
        return;
    // The form of the list is checked before ValueInRangeList searches it, so a mistyped list
    // gives a message and not an empty choice.
    if (const Result<void> checked = formats::checkTypedList(*channels); !checked)
        return warn(checked.error());
    std::vector<int> targets;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // The typed list holds channel numbers as shown to the operator, so each index is
        // converted before the comparison. The source itself, channels in use and channels without
        // a position are left out without a message, even if they are listed.
        if (channel != source.channel && base::isAvailable(channel) && wiredPlace(channel, boards())
            && ValueInRangeList(*channels, int(base::shownNumber(channel))))
            targets.push_back(channel);
    }
    copyTo(targets);
}

} // namespace engine::devices::smb
