/*
 * Edits the look of a display panel on a copy and shows the changes in a sample as they are made.
 * Text, numbers and check boxes reach the copy through takeFields, which reads them all together;
 * colours, bevels and the font are written to it directly by their own handlers. The sample paints
 * from that same copy by reference, so a handler has just to change it and then repaint or lay out
 * the sample. EditDisplayPanel writes the copy back once the dialog has been accepted.
 */
#include "printing/windows/paneleditor.h"

#include "printing/canvas/typeface.h"
#include "printing/windows/paneldrawing.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QActionGroup>
#include <QApplication>
#include <QBoxLayout>
#include <QColorDialog>
#include <QFontDialog>
#include <QMenu>
#include <QPainter>
#include <QRegularExpressionValidator>

namespace printing {
namespace {

constexpr int gap = 5;
constexpr int tallestSample = 90;

int barHeightOf(const PanelStyle &style)
{
    return style.ShowProgress ? QFontMetrics(barFont(style)).height() : 0;
}

// The minimum height is used, up to 90, if the content fits into it. Otherwise the content
// decides: if it needs 45, a minimum of 0 gives 45, and a minimum of 30 gives 45 plus the bevels,
// 57 with two bevels of width 3. In a room 500 wide, a minimum width of 0 gives 430, 300 stays
// 300, and 600 is cut to 490.
QSize sampleSize(const PanelStyle &style, int formWidth)
{
    const int needed = QFontMetrics(toQFont(style.LetterFont)).height() + 2 * style.BevelWidth + gap
                       + (style.ShowProgress ? barHeightOf(style) + gap : 0);
    int height = std::min(style.MinPanelHeight, tallestSample);
    if (style.MinPanelHeight < needed)
        height = style.MinPanelHeight <= 0 ? needed : needed + BevelThickness(style);
    return {style.MinPanelWidth <= 0 ? formWidth - 70 : std::min(style.MinPanelWidth, formWidth - 10),
            height};
}

// Paints the panel as the style stands at that moment. It holds a reference, not a copy, so the
// style must live as long as the sample can be painted.
class Sample : public QWidget
{
public:
    Sample(const PanelStyle &style, QWidget *parent) : QWidget(parent), m_style(style) {}

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        const QRect inside = drawPanel(painter, rect(), m_style);
        // The clip must come before the shift, because `inside` is in widget coordinates. From the
        // shift on, positions count from the inner corner of the bevels.
        painter.setClipRect(inside);
        painter.translate(inside.topLeft());
        painter.setPen(toQColor(m_style.LetterFont.Color));
        painter.setFont(toQFont(m_style.LetterFont));
        const QFontMetrics letters = painter.fontMetrics();
        // drawText takes the baseline, hence the added ascent. A message wider than the panel
        // starts at 0, so that its beginning stays visible and its end is clipped.
        painter.drawText(
            std::max((inside.width() - letters.horizontalAdvance(m_style.DisplayMessage)) / 2, 0),
            (inside.height() - barHeightOf(m_style) - letters.height() - gap - 1) / 2 + letters.ascent(),
            m_style.DisplayMessage);
        if (m_style.ShowProgress)
            paintBar(painter, inside.size());
    }

    void paintBar(QPainter &painter, QSize room) const
    {
        constexpr int indent = 20;
        painter.setFont(barFont(m_style));
        const int height = barHeightOf(m_style);
        // Room for the widest percentage is set aside even when none is shown, so switching it on
        // doesn't change the bar's length.
        const int length = room.width() - painter.fontMetrics().horizontalAdvance(" 100 % ") - indent;
        if (length <= 0)
            return;
        // In a room 78 high with a bar font 14 high, the bar starts at 60 and is 13 high, which
        // leaves 5 pixels below it.
        const QRect bar(indent, room.height() - height - gap + 1, length, height - 1);
        // The order matters: the panel colour first wipes out any message text reaching down here,
        // then a black rectangle one pixel larger on each side becomes the frame of the bar.
        painter.fillRect(0, bar.top() - 2, room.width(), room.height(), toQColor(m_style.PanelColor));
        painter.fillRect(bar.adjusted(-1, -1, 1, 1), Qt::black);
        painter.fillRect(bar, toQColor(m_style.ProgressColor));
        // The limit is a column, not a number of pixels. With a length of 200 the bar covers
        // columns 20 to 219 and the gradient ends at 200, so the background colour shows in the
        // last 19. The percentage is made from 200 / 220, about 0.91.
        DrawGradientBar(painter, bar, length, m_style.ProgressStartColor, m_style.ProgressStopColor);
        if (m_style.ShowProgressPercent)
            painter.drawText(bar.right() + gap, bar.top() - 1 + painter.fontMetrics().ascent(),
                             percentText(double(length) / (length + indent)));
    }

    const PanelStyle &m_style;
};

void showColor(QPushButton &button, TColor color)
{
    // The black ground stays visible as a frame one pixel wide. The temporary painter ends with
    // its statement, so nothing is painting on the pixmap when it becomes the icon.
    QPixmap swatch(48, 14);
    swatch.fill(Qt::black);
    QPainter(&swatch).fillRect(swatch.rect().adjusted(1, 1, -1, -1), toQColor(color));
    button.setIcon(swatch);
    button.setIconSize(swatch.size());
}

} // namespace

bool EditDisplayPanel(PanelStyle *panel)
{
    // Null counts as not accepted, and no dialog opens.
    if (!panel)
        return false;
    TPanelEditForm form(*panel, QApplication::activeWindow());
    if (!widgets::runModal(form))
        return false;
    *panel = form.edited();
    return true;
}

TPanelEditForm::TPanelEditForm(const PanelStyle &style, QWidget *parent)
    : Dialog("PanelEditForm", "Status Panel Editing Form", parent), m_style(style)
{
    using namespace widgets;
    m_message = add(new Form)->add("Default Message", textField("edMessage", style.DisplayMessage));
    add(row({colorFields(), sizeFields()}));
    m_progress = checkBox("chkProgress", "Show Progress Bar", style.ShowProgress);
    m_percent = checkBox("chkPercent", "Show Percentage", style.ShowProgressPercent);
    add(row({m_progress, m_percent, stretch,
             button("btnFont", "Change Display Text Font", [this] { chooseFont(); })}));

    // The sample is sized from the window's width, so it must not have a say in that.
    QWidget *stage = add(new QWidget, 1);
    // Leaves a gap of 5 above and below a sample of 90. The sample isn't in a layout; layOutSample
    // places it by hand.
    stage->setMinimumHeight(tallestSample + 2 * gap);
    m_sample = new Sample(m_style, stage);
    m_sample->setObjectName("SamplePanel");
    m_sample->setToolTip("right click to set bevels");
    auto *menu = new QMenu(m_sample);
    addBevelMenu(*menu, "Inner Bevel", m_style.BevelInner);
    addBevelMenu(*menu, "Outer Bevel", m_style.BevelOuter);
    m_sample->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_sample, &QWidget::customContextMenuRequested, menu,
            [this, menu](QPoint at) { menu->popup(m_sample->mapToGlobal(at)); });
    addOkCancel([this] { return checkNumbers(); });

    // Connected after all the fields and the sample exist, because takeFields reads every one of
    // these fields and then lays out the sample.
    for (QLineEdit *field :
         std::initializer_list<QLineEdit *>{m_message, m_minWidth, m_minHeight, m_bevelWidth})
        connect(field, &QLineEdit::textChanged, this, &TPanelEditForm::takeFields);
    for (QCheckBox *box : {m_progress, m_percent})
        connect(box, &QCheckBox::toggled, this, &TPanelEditForm::takeFields);
    // Brings the percentage box into line with the progress box and gives the sample its first
    // size.
    takeFields();
}

QWidget *TPanelEditForm::colorFields()
{
    auto *form = new widgets::Form;
    form->add("Panel Color", colorField("btnPanelColor", m_style.PanelColor));
    form->add("Bar Start Color", colorField("btnStartColor", m_style.ProgressStartColor));
    form->add("Bar Stop Color", colorField("btnStopColor", m_style.ProgressStopColor));
    form->add("Bar Background Color", colorField("btnBarBackColor", m_style.ProgressColor));
    return form;
}

// The click handler keeps the reference to `color`, so it must be a member of m_style and not a
// local variable.
QWidget *TPanelEditForm::colorField(const QString &name, TColor &color)
{
    QPushButton *field = widgets::button(name, {});
    field->setToolTip("click to change");
    showColor(*field, color);
    connect(field, &QPushButton::clicked, this, [this, field, &color] {
        QColorDialog dialog(toQColor(color), this);
        dialog.setObjectName("ColorDialog");
        // Keeps the button looking pressed while the dialog is open.
        field->setDown(true);
        if (widgets::runModal(dialog))
            color = toColor(dialog.currentColor());
        field->setDown(false);
        showColor(*field, color);
        m_sample->update();
    });
    return field;
}

QWidget *TPanelEditForm::sizeFields()
{
    auto *form = new widgets::Form;
    m_minWidth = form->add("Min. Panel Width", numberField("edMinWidth", m_style.MinPanelWidth));
    m_minHeight = form->add("Min. Panel Height", numberField("edMinHeight", m_style.MinPanelHeight));
    m_bevelWidth = form->add("Bevel Width", numberField("edBevelWidth", m_style.BevelWidth));
    for (QLineEdit *field : {m_minWidth, m_minHeight}) {
        // The validator accepts empty text, so editingFinished comes for that as well. An emptied
        // minimum turns into 0, which sampleSize takes as no minimum.
        connect(field, &QLineEdit::editingFinished, field, [field] {
            if (field->text().isEmpty())
                field->setText("0");
        });
    }
    return form;
}

widgets::NumberField *TPanelEditForm::numberField(const QString &name, int value)
{
    auto *field = new widgets::NumberField(name, {.min = 0, .max = 32767, .whole = true}, value);
    // The pattern just restricts which characters can be typed; the range from 0 to 32767 is given
    // to the field itself.
    field->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9.:]*"), field));
    return field;
}

// Like colorField, this keeps a reference, so `bevel` must be a member of m_style. The action
// group makes the three choices exclude one another.
void TPanelEditForm::addBevelMenu(QMenu &menu, const QString &title, TBevelCut &bevel)
{
    QMenu *choices = menu.addMenu(title);
    auto *group = new QActionGroup(choices);
    for (const auto &choice :
         {std::pair("bvLowered", bvLowered), {"bvNone", bvNone}, {"bvRaised", bvRaised}}) {
        // Starting with the first word of the title keeps the two menus apart: "InnerbvLowered"
        // and "OuterbvLowered".
        const widgets::ActionLook look{title.section(' ', 0, 0) + choice.first, choice.first};
        QAction *item = widgets::action(choices, look, [this, &bevel, cut = choice.second] {
            bevel = cut;
            // A repaint wouldn't be enough, as the number of bevels can change the height of the
            // sample.
            layOutSample();
        });
        item->setCheckable(true);
        item->setChecked(bevel == choice.second);
        choices->addAction(group->addAction(item));
    }
}

void TPanelEditForm::chooseFont()
{
    QFontDialog dialog(toQFont(m_style.LetterFont), this);
    if (widgets::runModal(dialog))
        m_style.LetterFont = toFont(dialog.currentFont(), m_style.LetterFont.Color);
    layOutSample();
}

// Runs at every keystroke, so it has to cope with half-typed input. A minimum without a valid
// value counts as 0, while the bevel width keeps its last valid value. The percentage setting is
// kept while its box is disabled, and returns with the progress bar.
void TPanelEditForm::takeFields()
{
    m_style.DisplayMessage = m_message->text();
    m_style.MinPanelWidth = int(m_minWidth->value().value_or(0));
    m_style.MinPanelHeight = int(m_minHeight->value().value_or(0));
    m_style.BevelWidth = int(m_bevelWidth->value().value_or(m_style.BevelWidth));
    m_style.ShowProgress = m_progress->isChecked();
    m_style.ShowProgressPercent = m_percent->isChecked();
    m_percent->setEnabled(m_style.ShowProgress);
    layOutSample();
}

// Stops at the first field that fails, so the later ones aren't asked.
bool TPanelEditForm::checkNumbers()
{
    return m_minWidth->required("Min. Panel Width") && m_minHeight->required("Min. Panel Height")
           && m_bevelWidth->required("Bevel Width");
}

void TPanelEditForm::layOutSample()
{
    const QRect stage = m_sample->parentWidget()->rect();
    QRect place({}, sampleSize(m_style, stage.width()));
    place.moveCenter(stage.center());
    m_sample->setGeometry(place);
    m_sample->update();
}

void TPanelEditForm::resizeEvent(QResizeEvent *event)
{
    Dialog::resizeEvent(event);
    layOutSample();
}

} // namespace printing
