#include "datamgmt/shell/dialogs/searchpathform.h"

#include "datamgmt/frame/boxes.h"
#include "platform/files/files.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

namespace datamgmt {

TSearchPathForm::TSearchPathForm(TGeneralSettings &settings, QWidget *parent)
    : Dialog("SearchPathForm", "Search Paths", parent),
      m_settings(settings),
      m_dataPath(widgets::textField("DataPathEdit", settings.DataPath)),
      m_chartsPath(widgets::textField("ChartsPathEdit", settings.ChartsPath))
{
    constexpr int usualWidth = 360;
    auto *form = new widgets::Form;
    for (const auto &[label, field] : {std::pair("&Data files:", m_dataPath), {"&Charts:", m_chartsPath}}) {
        field->setMinimumWidth(usualWidth);
        form->add(label, pathRow(field, label));
    }
    add(form);
    addOkCancel([this] { return check(); });
}

QWidget *TSearchPathForm::pathRow(QLineEdit *field, const QString &title)
{
    const auto browse = [this, field, title] {
        if (const auto folder = widgets::chooseFolder(
                this, {.title = QString(title).remove('&').remove(':'), .start = field->text()}))
            field->setText(*folder);
    };
    return widgets::row({field, widgets::button(field->objectName() + "Button", "...", browse)});
}

bool TSearchPathForm::check()
{
    for (QLineEdit *field : {m_dataPath, m_chartsPath}) {
        if (orComplain(platform::makeFolders(field->text())))
            continue;
        field->setFocus();
        return false;
    }
    return true;
}

bool TSearchPathForm::edit()
{
    if (!runModal(*this))
        return false;
    m_settings.DataPath = asFolder(m_dataPath->text());
    m_settings.ChartsPath = asFolder(m_chartsPath->text());
    return true;
}

} // namespace datamgmt
