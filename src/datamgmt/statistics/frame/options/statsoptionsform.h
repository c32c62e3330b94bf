#pragma once

#include "datamgmt/statistics/core/settings.h"
#include "widgets/windows/dialog.h"

class QListWidget;
class QSpinBox;

namespace datamgmt {

struct FlagOption {
    const char *name, *caption;
    bool *value;
    const char *hint = "";
};

// What one kind of window offers beside the options of all.
class OptionsPart : public QWidget
{
public:
    virtual std::vector<FlagOption> flagsBeforeMilli() { return {}; }
    virtual std::vector<FlagOption> lastFlags() { return {}; }
    virtual bool check() { return true; } // tells what is wrong
    virtual void store() = 0;
};

// "Statistical Options". Changes the settings only with OK.
class TStatsOptionsForm : public widgets::Dialog
{
public:
    TStatsOptionsForm(const QStringList &dataFiles, StatisticsSettings &settings, OptionsPart *part,
                      QWidget *parent);

    bool edit();
    std::vector<int> keptFiles() const; // their indexes

private:
    QWidget *makeFileList(const QStringList &dataFiles);
    QWidget *makeFlags();
    QWidget *makeColumnList();

    StatisticsSettings &m_settings;
    OptionsPart *const m_part;
    QListWidget *m_files, *m_columns;
    std::vector<std::pair<QCheckBox *, bool *>> m_flags;
};

} // namespace datamgmt
