/*
 * Asks for a file name until the user cancels or picks one that doesn't open as a test data file.
 */
#include "datamgmt/frame/savename.h"

#include "datamgmt/frame/boxes.h"
#include "formats/datafile/readdatafile.h"
#include "platform/files/paths.h"

namespace datamgmt {

std::optional<QString> chooseNameToSave(QWidget *parent, widgets::FileRequest request)
{
    for (;;) {
        const std::optional<QString> path = widgets::chooseFileToSave(parent, request);
        // A new name can't be opened as test data and so passes, as does an existing file of
        // another kind.
        if (!path || formats::TReadDataFile(*path).Status() != formats::TReadDataFile::Open)
            return path;
        tell(QString("%1 holds test data and can't be replaced. Please choose another name.")
                 .arg(platform::fileNameOf(*path)));
    }
}

} // namespace datamgmt
