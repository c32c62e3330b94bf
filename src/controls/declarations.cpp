/*
 * Puts a captioned label in a form control and answers with the version number compiled into this
 * library.
 */
#include "controls/declarations.h"

#include "widgets/fields/controls.h"

namespace controls {

DeclarationsX::DeclarationsX(const QString &name, QWidget *parent)
    : FormControl(name, "DeclarationsX", widgets::label("Label1", "Declarations"), parent)
{}

int DeclarationsX::TvkTest32XVersion() const
{
    constexpr int libraryVersion = 5;
    return libraryVersion;
}

} // namespace controls
