#pragma once

#include "formats/formation/trayload.h"
#include "labels/trayloader/core/trayplaces.h"

namespace trayloader {

// One tray after the other: its label is scanned, then its cells in the order of their numbers. Whatever it
// has to ask or tell goes to the operator at once.
class CellLoading
{
public:
    CellLoading(SystemSettings settings, TrayPlaces places);

    const TrayPlaces &places() const { return m_places; }
    const QString &TrayName() const { return m_trayName; } // empty without a tray
    int current() const { return m_current; }              // the place of the next cell; -1: none
    void setCurrent(int place);
    QString task() const { return taskAt(m_current); } // the operator's next one
    QString taskAt(int place) const;                   // once that place is chosen
    bool isSaved() const { return m_traySaved; }

    // How often to beep: twice for a tray, once for a cell, not at all for what is ignored.
    int ProcessScan(const QString &text);
    bool SaveTray(); // false: it is still not saved, and the operator knows why
    void Clear();
    bool mayClose();

    // Of a tray, or of what belongs to its start; not of a cell.
    static bool isLabel(const QString &text);

private:
    struct Regime {
        QString name; // of its file; empty for none
        QStringList procedures;
    };

    bool LoadTray(const QString &name);
    bool takeStoredTray(const QString &name);
    bool deleteStoredTray();
    bool deleteStartNotes();
    bool readStoredTray(const QString &name);
    Result<Regime> regimeToStore();
    bool fillsGapsFrom(int place) const;
    bool confirmReplacing(const CellData &cell, const QString &barcode) const;
    int placeBehind(const CellData &cell, bool fillsGap) const;
    int replacedCells() const;
    bool fitBesideStored() const;
    void bringBackStored();
    bool confirmChangedCells();
    formats::TrayLoadFile fileToStore(const Regime &regime) const;
    void ClearTray();
    bool leaveTray(const char *occasion);
    QString folder() const;
    QString fileOf(const QString &name) const;

    const SystemSettings m_settings;
    TrayPlaces m_places;
    QString m_trayName;
    bool m_traySaved = true;
    bool m_replacesStored = false; // what is stored of this tray goes as soon as there is something new
    bool m_startsOver = false;     // with its first place, over the cells that were read back
    bool m_fillsGaps = false;      // all the same: a free place was chosen, and there is no new lot yet
    bool m_isChosen = false; // the place of the next cell was, and the frame didn't come there by itself
    std::optional<Regime> m_ownRegime; // of a tray that was read back, until it takes that of "Setup"
    bool m_keepsRegime = false;        // as the operator has said
    QStringList m_formedCells;         // while the regime of a tray that was read back is to go on with them
    std::vector<CellData> m_stored;    // as the tray was read back, or saved since
    bool m_isStarted = false;          // it was read back behind its start
    int m_current = -1;
};

} // namespace trayloader
