#pragma once

#include <QString>

// Without a name, each is the folder itself.
namespace frontend::start {

QString inProcedureFolder(const QString &name = {});
QString inRegimeFolder(const QString &name = {});
QString inArchive(const QString &name = {});

inline constexpr QLatin1String procedureExtension(".000");
inline constexpr QLatin1String regimeExtension(".QRF");

bool isRegime(const QString &fileName);
// Of a procedure's file name.
QString withoutExtension(const QString &fileName);

} // namespace frontend::start
