#pragma once

#include <QStringList>

#include <functional>
#include <vector>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QSpinBox;

namespace widgets {
class RadioGroup;
}

namespace editor {

// Ties controls to the members of a struct. An entry goes into its member, `changed` draws the consequences,
// and then every control and every rule shows the struct anew.
class Bindings
{
public:
    using Step = std::function<void()>;

    QLineEdit *text(const QString &name, QString &member, Step changed = {});
    QSpinBox *spin(const QString &name, int min, int max, int &member);
    QCheckBox *box(const QString &name, const QString &caption, bool &member, Step changed = {});
    QComboBox *list(const QString &name, std::function<QStringList()> items, int &member, Step changed = {});
    QComboBox *list(const QString &name, const QStringList &items, int &member, Step changed = {});
    widgets::RadioGroup *radios(const QString &name, const QString &title, const QStringList &captions,
                                int &member, Step changed);

    void addRule(Step rule) { m_rules.push_back(std::move(rule)); }
    void show();

private:
    template<typename Value>
    auto storing(Value &member, Step changed);

    std::vector<Step> m_rules;
    bool m_isShowing = false;
};

} // namespace editor
