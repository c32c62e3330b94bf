/*
 * Picks one encoding for the whole file, so a single line outside the code page turns all of them
 * to UTF-8.
 */
#include "datamgmt/core/files/savedlines.h"

#include "platform/files/files.h"
#include "platform/texts/text.h"

namespace datamgmt {

Result<void> saveLines(const QString &path, const QStringList &lines)
{
    using enum platform::TextEncoding;
    const bool isAnsi = std::ranges::all_of(lines, platform::fitsAnsi);
    return platform::replaceFile(path, platform::encodeLines(lines, isAnsi ? Ansi : Utf8));
}

} // namespace datamgmt
