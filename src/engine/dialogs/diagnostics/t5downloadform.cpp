/*
 * Builds a small progress window with two bars and a read-only line for the last action, all left
 * for the caller to fill.
 */
#include "engine/dialogs/diagnostics/t5downloadform.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QProgressBar>

namespace engine::dialogs {

TT5DownloadForm::TT5DownloadForm() : Dialog("TT5DownloadForm", "T5DownloadForm")
{
    // With `CustomizeWindowHint`, only the parts named here are drawn: a title bar, but no close
    // button.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    widgets::Form *form = add(new widgets::Form);
    const auto addBar = [form](const QString &caption, const QString &name) {
        auto *bar = new QProgressBar;
        bar->setObjectName(name);
        bar->setValue(0);
        return form->add(caption, bar);
    };
    CommProgressBar = addBar("Communication", "CommProgressBar");
    ControlProgressBar = addBar("Controller", "ControlProgressBar");
    ActionEdit = form->add("Last action", widgets::readOnlyField("ActionEdit"));
    ActionEdit->setMinimumWidth(fontMetrics().averageCharWidth() * 50);
}

} // namespace engine::dialogs
