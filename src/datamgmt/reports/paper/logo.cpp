/*
 * Loads a picture from the root folder; a file that can't be read becomes a null image.
 */
#include "datamgmt/reports/paper/logo.h"

#include "datamgmt/reports/core/rootfolder.h"
#include "platform/files/files.h"

namespace datamgmt {

QImage logoNamed(const QString &fileName)
{
    return QImage::fromData(platform::readFile(rootFolder() + fileName).value_or(QByteArray()));
}

} // namespace datamgmt
