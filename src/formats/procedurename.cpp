#include "formats/procedurename.h"

#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace formats {

Result<void> checkOuterBlanks(const QString &fileName)
{
    const QString name = fileName.chopped(platform::extensionOf(fileName).size());
    if (platform::trim(name) == name)
        return {};
    return failure(QString("\"%1\" begins or ends with a blank. Save it under another name.").arg(name));
}

} // namespace formats
