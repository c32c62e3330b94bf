#include "procedure_editor/dialogs/fra/bindings.h"

#include "widgets/fields/controls.h"
#include "widgets/fields/radiogroup.h"

#include <QScopedValueRollback>

namespace editor {

template<typename Value>
auto Bindings::storing(Value &member, Step changed)
{
    return [this, &member, changed = std::move(changed)](const Value &entered) {
        if (m_isShowing)
            return;
        member = entered;
        if (changed)
            changed();
        show();
    };
}

QLineEdit *Bindings::text(const QString &name, QString &member, Step changed)
{
    QLineEdit *field = widgets::textField(name);
    QObject::connect(field, &QLineEdit::textEdited, storing(member, std::move(changed)));
    addRule([field, &member] {
        if (field->text() != member)
            field->setText(member);
    });
    return field;
}

QSpinBox *Bindings::spin(const QString &name, int min, int max, int &member)
{
    QSpinBox *field = widgets::spinBox(name, min, max, member);
    QObject::connect(field, &QSpinBox::valueChanged, storing(member, {}));
    addRule([field, &member] {
        member = std::clamp(member, field->minimum(), field->maximum());
        if (field->value() != member)
            field->setValue(member);
    });
    return field;
}

QCheckBox *Bindings::box(const QString &name, const QString &caption, bool &member, Step changed)
{
    QCheckBox *field = widgets::checkBox(name, caption);
    QObject::connect(field, &QCheckBox::toggled, storing(member, std::move(changed)));
    addRule([field, &member] { field->setChecked(member); });
    return field;
}

QComboBox *Bindings::list(const QString &name, std::function<QStringList()> items, int &member, Step changed)
{
    QComboBox *field = widgets::choice(name, {});
    QObject::connect(field, &QComboBox::currentIndexChanged, storing(member, std::move(changed)));
    addRule([field, &member, items = std::move(items), shown = QStringList()]() mutable {
        if (const QStringList wanted = items(); wanted != shown) {
            field->clear();
            field->addItems(shown = wanted);
        }
        field->setCurrentIndex(member);
    });
    return field;
}

QComboBox *Bindings::list(const QString &name, const QStringList &items, int &member, Step changed)
{
    return list(
        name, [items] { return items; }, member, std::move(changed));
}

widgets::RadioGroup *Bindings::radios(const QString &name, const QString &title, const QStringList &captions,
                                      int &member, Step changed)
{
    auto *field = new widgets::RadioGroup(name, title, captions, member);
    QObject::connect(field, &widgets::RadioGroup::changed, storing(member, std::move(changed)));
    addRule([field, &member] { field->setCurrent(member); });
    return field;
}

void Bindings::show()
{
    const QScopedValueRollback showing(m_isShowing, true);
    for (Step &rule : m_rules)
        rule();
}

} // namespace editor
