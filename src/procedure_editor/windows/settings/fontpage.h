#pragma once

#include "procedure_editor/core/config/gridsettings.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;

namespace editor {

// Edits the seven fonts of `settings` in place.
class FontPage : public QWidget
{
public:
    explicit FontPage(TGridSettings &settings);

private:
    struct List {
        QLineEdit *box;
        QListWidget *items;
    };

    QWidget *makeList(List &list, const QString &name, const QStringList &items,
                      std::function<void(const QString &)> chosen);
    void chooseColor(int index);
    void showFont();
    FontSetting &edited();

    TGridSettings &m_settings;
    QComboBox *m_item, *m_color;
    List m_name, m_style, m_size;
    QLabel *m_preview;
};

} // namespace editor
