#pragma once

#include "datamgmt/reports/celltest/entries.h"
#include "datamgmt/reports/celltest/scaletable.h"
#include "platform/messages.h"

class QTableView;
class QWidget;

namespace datamgmt {

// The tables of a settings form, whose cells are edited in place. What they show is the form's.
QTableView *scaleView(ScaleTable &table);
QTableView *VCOView(VCOList &list);
void refresh(const QTableView &view);

// Puts what is still being typed into its cell, before it is read.
void finishEditing(const QWidget &form);

// Settings may be opened for their titles and scaling alone. Yes to take the saved data files with them, No
// to leave the chosen ones under the report, Cancel to open nothing. `kept` tells the operator what No keeps.
platform::Button chooseFilesOfSettings(const QStringList &saved, const QStringList &chosen,
                                       const QString &kept);

// Where the operator keeps the settings of a report. `extension` is that of its files.
struct SettingsFile {
    QString extension; // "Rep009"
    QString folder;

    std::optional<QString> choose(QWidget *parent) const;
    // Asks for the name. Keeps every letter, also such as the system's code page lacks.
    void save(QWidget *parent, const QString &name, const QStringList &lines) const;
};

} // namespace datamgmt
