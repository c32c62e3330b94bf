#include "procedure_editor/core/config/systemsettings.h"

namespace editor {

TSystemSettings &systemSettings()
{
    static TSystemSettings settings;
    return settings;
}

} // namespace editor
