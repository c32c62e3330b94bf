#pragma once

#include "viewer/core/columns/catalogue.h"
#include "viewer/windows/dialogs/choicedialog.h"

namespace viewer {

// Heading, unit, format and width of one entry, which OK writes back.
class TColSettingsForm : public ChoiceDialog
{
public:
    TColSettingsForm(TOptionalDataSettings &column, bool &CurrSigned, QWidget *parent);
};

} // namespace viewer
