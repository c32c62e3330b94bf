/*
 * Replaces axis limits of a header with those in a scale file that the procedure's description
 * names.
 */
#include "datamgmt/reports/discharges/scalefile.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "widgets/fields/form.h"

namespace datamgmt {
namespace {

constexpr char scaleFolder[] = "C:\\Trevik\\Procedur\\Scale\\";

} // namespace

Result<void> takeScaleFile(CellHeader &header)
{
    if (!header.ProcDesc.contains("[SCALE"))
        return {};
    // Takes what follows the first '=' without its last character: "Test [SCALE=Small]" gives
    // "Small".
    const QString text = header.ProcDesc.section('=', 1).chopped(header.ProcDesc.contains('=') ? 1 : 0);
    const QString name = platform::baseNameOf(text.trimmed()) + ".Scale";
    // Checked before the name becomes part of a path.
    if (!platform::isPlainFileName(text.trimmed()))
        return failure(QString("\"%1\" can't be the name of a scale file.").arg(text));
    if (!platform::fileExists(scaleFolder + name))
        return failure("Cannot find scale file named " + name + " in Procedur folder");
    const Result<platform::IniFile> file = platform::IniFile::load(scaleFolder + name);
    if (!file)
        return failure(file.error());
    // A key that isn't there counts as 0.0. The first value that isn't a number ends the loop
    // without a failure, and limits already taken stay.
    for (const auto &[key, limit] :
         {std::pair("X-axis maximum", &header.X.max), std::pair("Y-axis minimum", &header.Y.min),
          std::pair("Y-axis maximum", &header.Y.max)}) {
        const std::optional<double> value =
            widgets::typedNumber(file->readString(u"Scale", QString(key), "0.0"));
        if (!value)
            break;
        *limit = *value;
    }
    return {};
}

} // namespace datamgmt
