#pragma once

#include "platform/result.h"

#include <QStringList>

#include <vector>

// What was entered in the lists of one page: a heading for each list, and behind a TAB each of its entries.
namespace frontend::start {

struct HistorySection {
    QString heading;
    QStringList entries;
};

// A file that can't be read has no sections.
std::vector<HistorySection> readHistory(const QString &path);
// Of every section with that heading, whatever its letter case.
QStringList entriesUnder(const std::vector<HistorySection> &sections, const QString &heading);

// Entries are written without the spaces around them, and blank ones not at all.
Result<void> writeHistory(const QString &path, const std::vector<HistorySection> &sections);

// The data file names to keep, newest first, from a list that has them oldest first.
QStringList newestNames(QStringList list, const QString &typed, int limit);

QString withoutSpaces(QStringView text); // at both ends; a tab stays
bool holdsEntry(const QStringList &list, const QString &text);

} // namespace frontend::start
