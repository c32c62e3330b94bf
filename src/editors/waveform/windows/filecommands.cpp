/*
 * Moves waveforms between files and the window, with the questions and checks around each step.
 * Opening and importing first ask whether the present data may go, then read and parse, and hand
 * the result to takeLevels, which sets levels, path, modified flag and merging together and
 * recomputes what is shown. Saving runs the other way: prepareSaving judges the processed levels,
 * chooseTarget asks for a path, and write puts them there. What reaches the disk is therefore
 * m_processed.levels, the outcome of merging, while m_loaded keeps the levels as they were before
 * it.
 */
#include "editors/waveform/core/levelfile.h"
#include "editors/waveform/core/waveformcheck.h"
#include "editors/waveform/windows/importform.h"
#include "editors/waveform/windows/mainform.h"
#include "editors/waveform/windows/plotpanel.h"
#include "editors/waveform/windows/specpanel.h"
#include "formats/filenames.h"
#include "formats/storedtexts.h"
#include "formats/waveform/header.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "widgets/windows/busycursor.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"

// The file commands of the main window.
namespace waveform {
namespace {

using platform::Button;

const QStringList waveformFilters = {"Trevik Waveform (*.QWF)", "All files (*.*)"};

bool confirmSaving(const QString &question)
{
    return platform::confirmCarefully(question, platform::Severity::Warning, Button::Cancel);
}

bool askToConvertReports()
{
    return platform::ask({.text = "Report type \"Y\" Not Valid for Next Gen Systems\r\n"
                                  "Convert all \"Y\" Reports to \"N\"?",
                          .title = "Warning",
                          .severity = platform::Severity::Warning,
                          .buttons = {Button::Yes, Button::No}})
           == Button::Yes;
}

} // namespace

// Modified levels bring up a single question about them. Entries in the edit panel's boxes that no
// button has applied are considered only while the levels themselves are unmodified.
bool TMainForm::mayDropLevels(const QString &deed, const QString &consequence)
{
    if (!m_modified)
        return widgets::mayLose(m_editPanel->unapplied(), deed, widgets::Keeping::Applied);
    return platform::confirmCarefully(
        QString("The data have been modified and will be lost if you %1. Do you want to continue?")
            .arg(consequence));
}

void TMainForm::showName(const QString &name)
{
    setWindowTitle(name.isEmpty() ? "TvkWaveForm" : "TvkWaveForm - " + name);
    m_plot->setTitle(name.isEmpty() ? "Waveform" : name);
}

// The merging has to be set before refresh, which reads it from the panel to process the new
// levels. Callers that want the levels to count as modified must set the flag afterwards, since it
// is cleared here.
void TMainForm::takeLevels(Levels levels, const QString &path, Merging merging)
{
    m_loaded = std::move(levels);
    m_path = path;
    m_modified = false;
    m_specPanel->setMerging(merging);
    refresh();
}

void TMainForm::startAnew()
{
    // The two default levels count as unmodified, so leaving an untouched new waveform raises no
    // question about them.
    takeLevels(Levels(2), {}, Merging::None);
}

void TMainForm::newFile()
{
    if (!mayDropLevels("Open another file", "open another file"))
        return;
    startAnew();
    showName("New File");
}

// Empties levels, path and title before telling, so the former waveform is gone too when the new
// one can't be parsed. A file that can't even be read doesn't come here and leaves the former one
// in place.
void TMainForm::fail(int number)
{
    takeLevels({}, {}, Merging::None);
    showName({});
    platform::tell(QString("Failed to load waveform file. Level %1 is not valid.").arg(number));
}

bool TMainForm::load(const QString &path)
{
    // Made before the reading but kept in m_opened only once the levels are parsed; write later
    // asks it whether a path may be replaced.
    const widgets::OpenedFile opened(path, formats::waveformHeaderLength);
    const Result<QByteArray> file = platform::readFile(path);
    if (!file) {
        platform::tell(file.error());
        return false;
    }
    auto levels = parseLevelLines(*file, isVeruZuv());
    if (!levels) {
        fail(levels.error().number);
        return false;
    }
    takeLevels(*std::move(levels), path, Merging::Identical);
    m_opened = opened;
    showName(platform::fileNameOf(path));
    return true;
}

void TMainForm::open()
{
    if (!mayDropLevels("Open another file", "open another file"))
        return;
    const auto path = widgets::chooseFileToOpen(
        this,
        {.title = "Open", .start = m_system.QWFFolder, .filters = waveformFilters, .defaultSuffix = "QWF"});
    if (!path || !load(*path))
        return;
    // load has processed the levels with identical ones merged. Here they have to be processed
    // again without merging, before tellProblems checks m_processed.
    if (isVeruZuv()) {
        m_specPanel->setMerging(Merging::None);
        refresh();
    }
    tellProblems();
    ConvertNGReports();
}

void TMainForm::tellProblems()
{
    for (const QString &message : CheckWaveform(m_processed, isVeruZuv()).messages)
        platform::tell(message);
}

void TMainForm::ConvertNGReports()
{
    const auto isExtended = [](const TQWFStep &level) { return level.Report == 'Y'; };
    // The question comes last in the chain, so it appears only on such a system and only if at
    // least one level reports 'Y'. Declining leaves the reports as they are.
    if (!isVeruZuv() || std::ranges::none_of(m_loaded, isExtended) || !askToConvertReports())
        return;
    // Going through change marks the levels as modified and redraws them, so the conversion
    // reaches the file only with the next save.
    change([&](Levels &levels) -> Result<void> {
        for (TQWFStep &level : levels)
            level.Report = isExtended(level) ? 'N' : level.Report;
        return {};
    });
}

void TMainForm::importSamples()
{
    if (!mayDropLevels("Open another file", "open another file"))
        return;
    int filter = 1;
    const auto path = widgets::chooseFileToOpen(
        this, {.title = "Import",
               .filters = {"CSV (*.CSV)", "Tab separated text (*.TXT)", "All files (*.*)"},
               .filterIndex = &filter});
    TImportForm form(this);
    // Without a path the form is never shown, and cancelling either dialog leaves the present
    // levels untouched.
    if (!path || !widgets::runModal(form))
        return;
    const Result<QByteArray> file = platform::readFile(*path);
    if (!file)
        return platform::tell(file.error());
    auto levels = ImportWaveformText(*file, form.settings());
    if (!levels) {
        platform::tell(levels.error().text);
        return fail(levels.error().line);
    }
    const QString name = platform::fileNameOf(*path);
    // The tester plays only what lies in its own folder.
    const QString target = m_system.QWFFolder.isEmpty() ? *path : m_system.QWFFolder + u'\\' + name;
    // The target is no more than a proposal: with the folder D:\Waves, run.csv gets
    // D:\Waves\run.csv, from which chooseTarget makes the name of a waveform file.
    takeLevels(*std::move(levels), target, isVeruZuv() ? Merging::None : Merging::Identical);
    // Has to follow takeLevels, which clears the flag. Imported levels are in no waveform file
    // yet, so dropping them must be confirmed; an empty import has nothing to lose.
    m_modified = !m_loaded.empty();
    showName(name);
    tellProblems();
}

void TMainForm::save()
{
    if (m_processed.levels.empty())
        return platform::tell("No file is loaded.");
    // Entries not yet applied are missing from the levels and so would be from the file. This is
    // settled before prepareSaving puts its own questions.
    if (!widgets::mayLose(m_editPanel->unapplied(), "Save", widgets::Keeping::Applied) || !prepareSaving())
        return;
    if (const std::optional<QString> path = chooseTarget())
        write(*path);
}

bool TMainForm::confirmSpec()
{
    // An empty discharge cell of the full range is taken to mean that no specification is loaded.
    // The consent to go on without one is kept in the panel, where prepareSaving looks it up to
    // decide on the check of currents.
    const bool isLoaded = !m_specTexts.rangeCell(Range::Full, SpecTexts::Discharge).isEmpty();
    if (isLoaded || m_specPanel->ignoresSpecOnSave())
        return true;
    if (!confirmSaving("Do you want to ignore the channel specs when checking the waveform?")) {
        platform::tell("Save Cancelled");
        return false;
    }
    m_specPanel->ignoreSpecOnSave();
    return true;
}

// Ends at the first objection, whose reason has been told by then, so save can simply give up on
// false. numberOf turns an index among the processed levels into the number the table shows for
// that level.
bool TMainForm::prepareSaving()
{
    const Levels &levels = m_processed.levels;
    for (std::size_t index = 0; index < levels.size(); ++index) {
        if (const QString missing = missingIn(levels[index], isVeruZuv()); !missing.isEmpty()) {
            platform::tell(
                QString(
                    "Level %1 has no %2. Set it, or nobody could open the file again.\r\nFile did not save.")
                    .arg(m_processed.numberOf(index))
                    .arg(missing));
            return false;
        }
    }
    if (!confirmSpec())
        return false;
    if (!m_specPanel->ignoresSpecOnSave()) {
        if (const auto index = findTooHighCurrent(levels, m_spec)) {
            platform::tell(
                QString("Current value is too high for Range designated in level %1\r\nSave Cancelled")
                    .arg(m_processed.numberOf(*index)));
            return false;
        }
    }
    if (m_specPanel->merging() == Merging::None
        && !confirmSaving("Are you sure you want to save the waveform without compression?")) {
        m_specPanel->focusMerging();
        platform::tell("File did not save.");
        return false;
    }
    // Messages are told even when the check is passed, so they don't stop the saving by
    // themselves; only `passed` does.
    const CheckOutcome checked = CheckWaveform(m_processed, isVeruZuv());
    for (const QString &message : checked.messages)
        platform::tell(message);
    if (!checked.passed)
        platform::tell("File did not save.");
    return checked.passed;
}

std::optional<QString> TMainForm::chooseTarget()
{
    // Keeps folder and base name of the present path and exchanges its extension, so an imported
    // text file isn't proposed as the target. Without a path only the folder is proposed.
    const QString proposed =
        m_path.isEmpty() ? m_system.QWFFolder
                         : m_path.chopped(platform::extensionOf(m_path).size()) + formats::waveformExtension;
    return widgets::chooseFileToSave(
        this, {.title = "Save", .start = proposed, .filters = waveformFilters, .defaultSuffix = "QWF"});
}

// Path, title and modified flag change only after the file has been replaced. Any earlier return
// leaves the levels as unsaved as they were.
void TMainForm::write(const QString &path)
{
    constexpr int longestName = 25; // that the tester takes
    const Result<void> named = formats::checkLength(
        platform::baseNameOf(path), longestName,
        "Waveform file name must be no more than 25 characters long. Please rename file.");
    if (!named)
        return platform::tell(named.error());
    if (!m_opened.mayReplace(path))
        return;
    // There are three outcomes: a failure to find out stops the saving as well, an empty optional
    // means that no channel needs the file, and a number names the channel that does.
    const auto playing = channelThatNeeds(m_system, path);
    if (!playing)
        return platform::tell(playing.error());
    if (*playing)
        return platform::tell(
            QString("Channel %1 is playing this waveform. Save it under another name, or wait until the "
                    "channel has finished.\r\nFile did not save.")
                .arg(**playing));
    const Result<void> written = platform::replaceFile(path, levelLines(m_processed.levels));
    if (!written)
        return platform::tell(written.error());
    // Taken anew after the writing, so that the next save judges the file just written and not the
    // one opened before.
    m_opened = widgets::OpenedFile(path, formats::waveformHeaderLength);
    m_path = path;
    m_modified = false;
    showName(platform::fileNameOf(path));
}

} // namespace waveform
