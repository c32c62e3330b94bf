#pragma once

#include "formats/filenames.h"

#include <QString>

// Without a name, each is the folder itself.
namespace frontend::start {

QString inProcedureFolder(const QString &name = {});
QString inRegimeFolder(const QString &name = {});
QString inArchive(const QString &name = {});

using formats::procedureExtension, formats::regimeExtension;

bool isRegime(const QString &fileName);
// Of a procedure's file name.
QString withoutExtension(const QString &fileName);

} // namespace frontend::start
