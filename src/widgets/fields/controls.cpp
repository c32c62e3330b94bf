/*
 * Makes Qt controls that are named and set up in one call, puts them into rows, columns and
 * groups, and changes their fonts and colours. Controls are made without a parent, and belong to
 * the box or group they are put into. An action asks mayAct() before its callback runs; a button's
 * callback runs at once. Text colours go through readableOn() before setColors() puts them into a
 * palette.
 */
#include "widgets/fields/controls.h"

#include "platform/texts/regions.h"
#include "widgets/fields/choicelist.h"
#include "widgets/fields/commands.h"
#include "widgets/program.h"

#include <QAction>
#include <QBoxLayout>
#include <QGroupBox>

namespace widgets {
namespace {

template<typename Object>
Object *named(const QString &name, Object *object)
{
    object->setObjectName(name);
    return object;
}

QWidget *box(QBoxLayout::Direction direction, std::initializer_list<Item> items)
{
    auto *widget = new QWidget;
    // As the layout of the widget, it makes each control added to it a child of that widget, which
    // then deletes it.
    auto *layout = new QBoxLayout(direction, widget);
    layout->setContentsMargins({});
    for (const Item &item : items) {
        if (const auto *child = std::get_if<QWidget *>(&item))
            layout->addWidget(*child);
        else
            layout->addStretch();
    }
    return widget;
}

// Takes the digits of each keyboard, and shows those that all windows have.
class SpinBox final : public QSpinBox
{
protected:
    QValidator::State validate(QString &input, int &position) const override
    {
        // Changes the caller's text itself, so the base class reads Latin digits and the field
        // goes on with them.
        input = platform::withLatinDigits(input);
        return QSpinBox::validate(input, position);
    }
    QString textFromValue(int value) const override
    {
        return platform::withLatinDigits(QSpinBox::textFromValue(value));
    }
};

// From 0 for black to 1 for white. The power roughly undoes the gamma of the screen's colours, and
// the three weights add up to 1.
double luminanceOf(const QColor &color)
{
    const auto linear = [](double part) { return std::pow(part, 2.2); };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

// From 1 for equal colours to 21 for black and white, which is 1.05 / 0.05. Taking the larger
// quotient makes the order of the two colours irrelevant.
double contrastOf(const QColor &one, const QColor &other)
{
    const double first = luminanceOf(one) + 0.05;
    const double second = luminanceOf(other) + 0.05;
    return std::max(first / second, second / first);
}

} // namespace

QLabel *label(const QString &name, const QString &text)
{
    auto *made = named(name, new QLabel(text));
    // By default Qt guesses from the text itself whether it is rich text.
    made->setTextFormat(Qt::PlainText);
    return made;
}

QPushButton *button(const QString &name, const QString &caption, std::function<void()> clicked)
{
    auto *made = named(name, new QPushButton(caption));
    // In a dialog a push button is an auto-default one unless told otherwise, and Enter could
    // press it.
    made->setAutoDefault(false);
    if (clicked)
        QObject::connect(made, &QPushButton::clicked, made, std::move(clicked));
    return made;
}

QCheckBox *checkBox(const QString &name, const QString &caption, bool checked)
{
    auto *made = named(name, new QCheckBox(caption));
    made->setChecked(checked);
    return made;
}

QRadioButton *radioButton(const QString &name, const QString &caption, bool checked)
{
    auto *made = named(name, new QRadioButton(caption));
    made->setChecked(checked);
    return made;
}

QLineEdit *textField(const QString &name, const QString &text)
{
    return named(name, new QLineEdit(text));
}

QLineEdit *readOnlyField(const QString &name, const QString &text)
{
    QLineEdit *made = textField(name);
    made->setReadOnly(true);
    QPalette palette = made->palette();
    palette.setColor(QPalette::Base, palette.color(QPalette::Window));
    made->setPalette(palette);
    // The text is set only after this, so that the first one, too, shows its beginning when it is
    // too long for the field.
    QObject::connect(made, &QLineEdit::textChanged, made, [made] { made->setCursorPosition(0); });
    made->setText(text);
    return made;
}

QLineEdit *secretField(const QString &name)
{
    QLineEdit *made = textField(name);
    made->setEchoMode(QLineEdit::Password);
    return made;
}

QComboBox *choice(const QString &name, const QStringList &items, int current)
{
    auto *made = new ChoiceList(name);
    made->addItems(items);
    // Needs the entries to be there already. With -1 none is chosen.
    made->setCurrentIndex(current);
    made->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    return made;
}

QSlider *slider(const QString &name, int max, int value)
{
    auto *made = named(name, new QSlider(Qt::Horizontal));
    made->setRange(0, max);
    made->setPageStep(1);
    made->setTickPosition(QSlider::TicksBelow);
    made->setTickInterval(1);
    made->setValue(value);
    return made;
}

QSpinBox *spinBox(const QString &name, int min, int max, int value)
{
    auto *made = named(name, new SpinBox);
    // Comes before the value, which would else be cut to Qt's default range of 0 to 99.
    made->setRange(min, max);
    made->setValue(value);
    return made;
}

QAction *action(QObject *owner, const ActionLook &look, std::function<void()> triggered)
{
    auto *made = named(look.name, new QAction(icon(look.icon), look.caption, owner));
    made->setShortcut(look.keys);
    made->setToolTip(look.hint);
    if (triggered)
        QObject::connect(made, &QAction::triggered, owner, [made, triggered = std::move(triggered)] {
            // Asked anew each time, whether a menu, a tool bar or the shortcut triggered it.
            if (mayAct(*made))
                triggered();
        });
    return made;
}

QWidget *row(std::initializer_list<Item> items)
{
    return box(QBoxLayout::LeftToRight, items);
}

QWidget *column(std::initializer_list<Item> items)
{
    return box(QBoxLayout::TopToBottom, items);
}

QWidget *group(const QString &title, QWidget *content)
{
    auto *frame = new QGroupBox(title);
    (new QVBoxLayout(frame))->addWidget(content);
    return frame;
}

void setEmphasis(QWidget &widget, int points, bool bold)
{
    QFont font = widget.font();
    font.setPointSize(points);
    font.setBold(bold);
    widget.setFont(font);
}

void setColors(QWidget &widget, const QColor &text, const QColor &ground)
{
    QPalette palette = widget.palette();
    // Without a ground of its own, the text is measured against the one the widget's palette has
    // now.
    const QColor shown = readableOn(ground.isValid() ? ground : palette.color(widget.backgroundRole()), text);
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(role, shown);
    if (ground.isValid()) {
        for (const auto role : {QPalette::Window, QPalette::Base, QPalette::Button})
            palette.setColor(role, ground);
        // A label, for one, doesn't paint its background otherwise, and the new ground would stay
        // unseen.
        widget.setAutoFillBackground(true);
    }
    widget.setPalette(palette);
}

// Text with a contrast of at least 3 comes back unchanged. Other text moves in tenths towards
// black or white until it reaches 4.5. Yellow on white has about 1.07: after five steps it is at
// 4.2, after the sixth, with red and green at 0.4, at about 6, and the loop ends.
QColor readableOn(const QColor &ground, const QColor &text)
{
    // A colour that has to change anyway may as well become easy to read.
    constexpr double leastContrast = 3, goodContrast = 4.5;
    constexpr int steps = 10;
    if (contrastOf(ground, text) >= leastContrast)
        return text;
    // The two contrasts multiply to 21, so the better one is at least 4.58 on any ground. The last
    // step, which lands on it, therefore always reaches goodContrast.
    const float far = contrastOf(ground, Qt::black) > contrastOf(ground, Qt::white) ? 0 : 1;
    if (text == Qt::black || text == Qt::white) // a grey between them looks switched off
        return far > 0 ? Qt::white : Qt::black;
    QColor shown = text;
    for (int step = 1; step <= steps && contrastOf(ground, shown) < goodContrast; ++step) {
        // Each step starts from the original text and not from the last result, so the steps are
        // even.
        const auto moved = [&](float part) { return std::lerp(part, far, float(step) / steps); };
        shown = QColor::fromRgbF(moved(text.redF()), moved(text.greenF()), moved(text.blueF()));
    }
    return shown;
}

QColor storedColor(quint32 color)
{
    // The reverse of ColorButton::storedValue(): 0x0000FF becomes pure red. The top eight bits are
    // ignored.
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

} // namespace widgets
