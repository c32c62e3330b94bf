#include "datamgmt/shell/dialogs/browseform.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"

namespace datamgmt {

BrowseForm::BrowseForm(TGeneralSettings &settings, QWidget *parent)
    : Dialog("BrowseForm", "Browse files", parent), m_settings(settings)
{
    constexpr int usualWidth = 360;
    const auto &[mask, templateFile, currentFile] = settings.BulkSettings;
    m_mask = widgets::textField("MaskEdit", mask.isEmpty() ? "*.*" : mask);
    m_template = widgets::textField("TemplateEdit", templateFile);
    m_currentFile = widgets::textField("CurrentFileEdit", currentFile);
    m_template->setMinimumWidth(usualWidth);
    auto *form = add(new widgets::Form);
    form->add("File &mask:", m_mask);
    form->add("&Template:", fileRow(m_template, "Select template file", settings.ChartsPath,
                                    {"Trevik Chart Template (*.QCT)", "All files (*)"}));
    form->add("&Current data file:", fileRow(m_currentFile, "Select data file", settings.DataPath, {}));
    addOkCancel();
}

QWidget *BrowseForm::fileRow(QLineEdit *field, const QString &title, const QString &folder,
                             const QStringList &filters)
{
    const auto browse = [this, field, request = widgets::FileRequest{.title = title, .filters = filters},
                         folder]() mutable {
        request.start = field->text().isEmpty() ? folder : field->text();
        if (const auto file = widgets::chooseFileToOpen(this, request))
            field->setText(*file);
    };
    return widgets::row({field, widgets::button(field->objectName() + "Button", "...", browse)});
}

bool BrowseForm::edit()
{
    if (!runModal(*this))
        return false;
    const auto located = [this](const QLineEdit *field) {
        return field->text().isEmpty() ? QString() : locateArgument(field->text(), m_settings);
    };
    m_settings.BulkSettings = {m_mask->text(), located(m_template), located(m_currentFile)};
    return true;
}

} // namespace datamgmt
