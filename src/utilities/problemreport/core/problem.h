#pragma once

#include "formats/config/testerid.h"
#include "formats/rootconfig.h"

#include <optional>
#include <vector>

namespace problemreport {

inline constexpr int maxDataFiles = 5;

struct DataFile {
    QString path;
    qint64 size = 0;
    int slot = 0; // in whose order the files go into the archive
    QString record, note;
};

// What the reporter enters.
struct Problem {
    QString description, contact;
    std::vector<DataFile> files;
    QString customer, job, serial;
    QString reporter, phone, email;
};

enum class Field { Description, Contact, Record, Note, Customer, Job, Serial, Reporter, Phone, Email };

struct Fault {
    Field field;
    QString sentence;
    int row = 0; // of the file
};

// The first thing that is missing or wrong.
std::optional<Fault> findFaultInProblem(const Problem &problem);
std::optional<Fault> findFaultInPeople(const Problem &problem);

struct TesterSystem {
    formats::RootConfig root;
    std::optional<formats::TesterIdentity> identity;
    QStringList software; // that runs now
};

// Fails with what to tell the operator.
Result<TesterSystem> findSystem(const QString &software);

struct EntryNames {
    QString file, note;
};

// Under which the files and their notes stand in the report: no two alike, whatever their letter case.
std::vector<EntryNames> entryNames(const std::vector<DataFile> &files);

QStringList problemLines(const TesterSystem &system, const Problem &problem);

} // namespace problemreport
