#pragma once

#include "viewer/core/search/navigation.h"
#include "viewer/windows/dialogs/choicedialog.h"
#include "viewer/windows/dialogs/valueeditor.h"

namespace viewer {

class TFindRecForm : public ChoiceDialog
{
public:
    explicit TFindRecForm(QWidget *parent);

    // The close box repeats the last button, and then searches for nothing in particular.
    std::optional<Search> ask();

private:
    QComboBox *SearchFieldCombo, *SearchOpCombo;
    ValueEditor *m_value;
    bool SkipSearch = false;
};

} // namespace viewer
