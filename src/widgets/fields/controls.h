#pragma once

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>

#include <functional>
#include <variant>

class QAction;

// Plain Qt controls, made in one line and always with the object name by which tests find them.
namespace widgets {

// Shows its text as it is, never as HTML.
QLabel *label(const QString &name, const QString &text = {});
QPushButton *button(const QString &name, const QString &caption, std::function<void()> clicked = {});
QCheckBox *checkBox(const QString &name, const QString &caption, bool checked = false);
QRadioButton *radioButton(const QString &name, const QString &caption, bool checked = false);
QLineEdit *textField(const QString &name, const QString &text = {});
QLineEdit *readOnlyField(const QString &name, const QString &text = {});
QLineEdit *secretField(const QString &name);
QComboBox *choice(const QString &name, const QStringList &items, int current = 0);
QSpinBox *spinBox(const QString &name, int min, int max, int value);
QSlider *slider(const QString &name, int max, int value); // from 0, with a tick for each step

struct ActionLook {
    QString name;
    QString caption;
    QString icon;
    QKeySequence keys;
    QString hint;
};
// For menus and tool bars.
QAction *action(QObject *owner, const ActionLook &look, std::function<void()> triggered);

// Side by side or one under the other, without margins. `stretch` stands for the room that is left.
inline constexpr struct Stretch {
} stretch;
using Item = std::variant<QWidget *, Stretch>;
QWidget *row(std::initializer_list<Item> items);
QWidget *column(std::initializer_list<Item> items);
// A titled frame around one widget.
QWidget *group(const QString &title, QWidget *content);

// For what must be read across a room.
void setEmphasis(QWidget &widget, int points, bool bold = true);
// Whatever the desktop's theme. An invalid ground stays as it is.
void setColors(QWidget &widget, const QColor &text, const QColor &ground = {});
// `text`, darkened or lightened as far as it takes to be read on `ground`.
QColor readableOn(const QColor &ground, const QColor &text);
// Of the records and files: red in the low byte.
QColor storedColor(quint32 color);

} // namespace widgets
