#pragma once

#include "platform/result.h"
#include "procedure_editor/core/steps/stepinfo.h"

// The editor's own settings: ProcedureWorkbench.Ini in the system folder.
namespace editor {

struct FontStyle {
    bool bold = false, italic = false, underline = false, strikeOut = false;
    bool operator==(const FontStyle &) const = default;
};

FontStyle StrToFontStyle(const QString &text);
QString FontStyleToStr(FontStyle style); // "Bold Italic "

struct FontSetting {
    QString Name = "Arial";
    qint32 Color = 0; // 0x00BBGGRR; a negative one is a colour of the desktop
    int Size = 8;     // points
    FontStyle Style;
    bool operator==(const FontSetting &) const = default;
};

inline constexpr int shownRecentFiles = 9;

struct TGridSettings {
    static constexpr qint32 red = 0x0000FF;

    FontSetting CellFont, HeaderFont, Do1Font, Do2Font, Do3Font, Do4Font;
    FontSetting ErrorFont{.Color = red, .Style = {.bold = true}};
    StepOptions Options{'A', 'N', 'N', 'N', 0}; // of a new step
    float DefaultPulsePeriod = 0;
    bool StartWithRest = true;
    int DefaultChamberType = 0;
    int DefaultSystemType = 0;
    bool UseWindowsOpenDialog = false;
    QString OpenProcPath, SaveProcPath;
    std::array<QString, shownRecentFiles + 1> LastUsedFile;
    QString ProcMasterPath; // empty: no synchronisation
    bool AutoSync = true;
    bool operator==(const TGridSettings &) const = default;
};

// One for the program, used on the UI thread.
TGridSettings &gridSettings();

Result<void> LoadEditorSettings(); // a file that can't be read leaves the defaults
Result<void> SaveEditorSettings();

// To the head of LastUsedFile, from which files that are gone drop out.
void AddRecentFile(const QString &FileName);

} // namespace editor
