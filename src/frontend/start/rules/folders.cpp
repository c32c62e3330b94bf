/*
 * Builds the paths of procedures, regimes and archived files from the configured folders, and
 * handles the extensions of their names.
 */
#include "frontend/start/rules/folders.h"

#include "frontend/startup/state/state.h"

namespace frontend::start {

QString inProcedureFolder(const QString &name)
{
    return paths().TrevikPath + "\\Procedur\\" + name;
}

QString inRegimeFolder(const QString &name)
{
    return inProcedureFolder("RegimeFiles\\" + name);
}

QString inArchive(const QString &name)
{
    return paths().SysPath + "\\Archive\\" + name;
}

bool isRegime(const QString &fileName)
{
    const qsizetype found = fileName.indexOf(regimeExtension, 0, Qt::CaseInsensitive);
    // Without the first condition, a name one letter shorter than the extension would pass, with
    // -1 on both sides.
    return found >= 0 && found == fileName.size() - regimeExtension.size();
}

QString withoutExtension(const QString &fileName)
{
    // Cuts by length without comparing the ending; a shorter name becomes empty.
    return fileName.first(std::max<qsizetype>(fileName.size() - procedureExtension.size(), 0));
}

} // namespace frontend::start
