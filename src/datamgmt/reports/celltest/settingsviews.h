#pragma once

#include "datamgmt/reports/celltest/entries.h"
#include "datamgmt/reports/celltest/scaletable.h"

class QTableView;
class QWidget;

namespace datamgmt {

// The tables of a settings form, whose cells are edited in place. What they show is the form's.
QTableView *scaleView(ScaleTable &table);
QTableView *VCOView(VCOList &list);
void refresh(const QTableView &view);

// Puts what is still being typed into its cell, before it is read.
void finishEditing(const QWidget &form);

// Where the operator keeps the settings of a report. `extension` is that of its files.
struct SettingsFile {
    QString extension; // "Rep009"
    QString folder;

    std::optional<QString> choose(QWidget *parent) const;
    // Asks for the name. Keeps every letter, also such as the system's code page lacks.
    void save(QWidget *parent, const QString &name, const QStringList &lines) const;
};

} // namespace datamgmt
