#pragma once

#include <QStringList>

// What the step execution holds for a channel's user functions, as texts.
namespace engine::dialogs {

struct FunctionStatus {
    QString engineVersion, apiVersion, libraryVersion, libraryVersionString;
    QString globalFlags;
    QString smbWriteBuffer; // empty without smart-battery boards
    QStringList values;     // one for each of the designators
    QStringList endFormulas, parsedEndFormulas;
};

QStringList functionDesignators();
FunctionStatus functionStatusOf(int channel);

} // namespace engine::dialogs
