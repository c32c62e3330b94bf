/*
 * Makes input controls that are tied both ways to the session's settings. A change in a control
 * goes through store() into the session at once, and show() runs the functions collected in
 * m_shows to bring the settings back into the controls. A place is a function that finds the
 * setting anew each time, so the tie holds even when the whole settings object is replaced. The
 * functions capture `this`, so the object must stay where it is for as long as its controls are
 * used.
 */
#pragma once

#include "calibration/core/session.h"
#include "widgets/fields/controls.h"

namespace calibration {

// Controls whose settings follow at once, since runs take them from the session.
class LiveSettings
{
public:
    template<typename Value>
    using Place = std::function<Value &(Settings &)>;

    explicit LiveSettings(Session &session) : m_session(session) {}

    // Puts the settings into the controls.
    void show() const
    {
        for (const auto &showOne : m_shows)
            showOne();
    }

    QLineEdit *text(const QString &name, const Place<QString> &place)
    {
        QLineEdit *field = widgets::textField(name);
        QObject::connect(field, &QLineEdit::textChanged, field,
                         [=, this](const QString &text) { store(place, text); });
        m_shows.push_back([=, this] { field->setText(place(m_session.settings)); });
        return field;
    }
    QCheckBox *flag(const QString &name, const QString &caption, const Place<bool> &place)
    {
        QCheckBox *box = widgets::checkBox(name, caption);
        QObject::connect(box, &QCheckBox::toggled, box, [=, this](bool isOn) { store(place, isOn); });
        m_shows.push_back([=, this] { box->setChecked(place(m_session.settings)); });
        return box;
    }
    QComboBox *choice(const QString &name, const QStringList &items, const Place<int> &place)
    {
        QComboBox *list = widgets::choice(name, items);
        QObject::connect(list, &QComboBox::currentIndexChanged, list,
                         [=, this](int index) { store(place, index); });
        m_shows.push_back([=, this] {
            // Keeps a stored index within the list: with four items, 7 selects 3. If that moves
            // the selection, the signal stores the 3 as a change.
            list->setCurrentIndex(std::clamp(place(m_session.settings), 0, list->count() - 1));
        });
        return list;
    }
    QSpinBox *whole(const QString &name, int min, int max, const Place<int> &place)
    {
        // Starts at the minimum without touching the setting, as the signal is connected only
        // afterwards. The stored number appears with show().
        QSpinBox *field = widgets::spinBox(name, min, max, min);
        QObject::connect(field, &QSpinBox::valueChanged, field,
                         [=, this](int value) { store(place, value); });
        m_shows.push_back([=, this] { field->setValue(place(m_session.settings)); });
        return field;
    }

private:
    template<typename Value>
    void store(const Place<Value> &place, const Value &value)
    {
        // Writes the value and compares the old one in a single step, so storing an equal value
        // doesn't mark a change.
        if (std::exchange(place(m_session.settings), value) != value)
            m_session.ChangesMade = true;
    }

    Session &m_session;
    std::vector<std::function<void()>> m_shows;
};

} // namespace calibration
