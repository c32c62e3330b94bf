#pragma once

#include "viewer/core/settings/settingsfile.h"
#include "viewer/windows/dialogs/choicedialog.h"

class QCheckBox;
class QListWidget;

namespace viewer {

// Which columns are shown, and in which order. The two lists count only on OK, but Settings, Default and
// Import change the catalogue at once.
class TNewOptionsForm : public ChoiceDialog
{
public:
    // Option files lie in `folder`.
    TNewOptionsForm(Settings &settings, int FileType, const QString &folder, QWidget *parent);

    Ending ask() { return run(); }

private:
    QWidget *makeLists();
    void fill(QListWidget *list, const Entries &entries);
    void display(const Entries &displayed, int FileType);
    void transfer(QListWidget *from, QListWidget *to, bool all);
    void shift(int places);
    void SettingsBtnClick();
    void DefaultBtnClick();
    void ImportBtnClick();
    void ExportBtnClick();
    bool OkBtnClick();

    Settings &m_settings;
    Catalogue &m_catalogue;
    const int m_fileType;
    const QString m_folder;
    QListWidget *DisplayedListBox, *AvailableListBox;
    QCheckBox *SaveOptionsCheckBox;
};

} // namespace viewer
