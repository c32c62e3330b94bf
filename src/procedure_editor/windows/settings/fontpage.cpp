#include "procedure_editor/windows/settings/fontpage.h"

#include "procedure_editor/windows/settings/fonts.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/dialog.h"

#include <QColorDialog>
#include <QFontDatabase>

using namespace widgets;

namespace editor {
namespace {

const QStringList styles = {"Regular", "Bold", "Italic", "Bold Italic"};
constexpr int customColor = 0; // the first entry of the colour list

// No larger than the other pages need.
class SmallList final : public QListWidget
{
    QSize sizeHint() const override
    {
        constexpr int characters = 26, rows = 8;
        return {characters * fontMetrics().averageCharWidth(), rows * fontMetrics().lineSpacing()};
    }
};

QIcon swatch(const QColor &color)
{
    QPixmap pixmap(16, 16);
    pixmap.fill(color);
    return pixmap;
}

QComboBox *colorList()
{
    QComboBox *list = choice("FontColor", {"Custom..."});
    for (const QString &name : QColor::colorNames()) {
        if (const QColor color(name); color.alpha() != 0)
            list->addItem(swatch(color), name, printing::toColor(color));
    }
    return list;
}

} // namespace

FontPage::FontPage(TGridSettings &settings)
    : m_settings(settings),
      m_item(
          choice("FontItem", {"Default", "Header", "Do-Loop1", "Do-Loop2", "Do-Loop3", "Do-Loop4", "Error"})),
      m_color(colorList()),
      m_preview(label("Preview", "AaBbCcDd"))
{
    auto *layout = new QVBoxLayout(this);
    auto *form = new Form;
    layout->addWidget(form);
    form->add("&Item:", m_item);
    form->add("Font Co&lor:", m_color);
    const QStringList sizes = QString("8 9 10 11 12 14 16 18 20 22 24 26 28 36 48 72").split(u' ');
    const auto setStyle = [this](const QString &style) {
        edited().Style = {.bold = style.contains("Bold"), .italic = style.contains("Italic")};
    };
    layout->addWidget(
        row({makeList(m_name, "Font", QFontDatabase::families(),
                      [this](const QString &name) { edited().Name = name; }),
             makeList(m_style, "Style", styles, setStyle),
             makeList(m_size, "Size", sizes, [this](const QString &size) { edited().Size = size.toInt(); })}),
        1);
    m_preview->setAlignment(Qt::AlignCenter);
    m_preview->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_preview->setFixedHeight(4 * fontMetrics().height());
    layout->addWidget(group("Preview", m_preview));

    connect(m_item, &QComboBox::currentIndexChanged, this, &FontPage::showFont);
    connect(m_color, &QComboBox::activated, this, &FontPage::chooseColor);
    showFont();
}

QWidget *FontPage::makeList(List &list, const QString &name, const QStringList &items,
                            std::function<void(const QString &)> chosen)
{
    list = {readOnlyField(name + "Box"), new SmallList};
    list.box->setFocusPolicy(Qt::NoFocus);
    list.items->setObjectName(name + "List");
    list.items->addItems(items);
    connect(list.items, &QListWidget::currentTextChanged, this, [this, chosen](const QString &text) {
        if (text.isEmpty())
            return;
        chosen(text);
        showFont();
    });
    return column({label(name + "Label", name + u':'), list.box, list.items});
}

void FontPage::chooseColor(int index)
{
    if (index != customColor) {
        edited().Color = m_color->itemData(index).toInt();
    } else {
        QColorDialog dialog(colorOf(edited()), this);
        dialog.setOption(QColorDialog::DontUseNativeDialog);
        if (runModal(dialog))
            edited().Color = printing::toColor(dialog.selectedColor());
    }
    showFont();
}

void FontPage::showFont()
{
    const auto select = [](const List &list, const QString &text) {
        const QSignalBlocker quiet(list.items);
        list.box->setText(text);
        list.items->setCurrentItem(list.items->findItems(text, Qt::MatchFixedString).value(0));
    };
    const FontSetting &shown = edited();
    select(m_name, shown.Name);
    select(m_style, styles[shown.Style.bold + 2 * shown.Style.italic]);
    select(m_size, QString::number(shown.Size));
    m_color->setItemIcon(customColor, swatch(colorOf(shown)));
    m_color->setCurrentIndex(std::max(m_color->findData(shown.Color), customColor));
    m_preview->setText(shown.Name);
    m_preview->setFont(screenFont(shown));
    QPalette colors(Qt::white);
    colors.setColor(QPalette::WindowText, colorOf(shown));
    m_preview->setPalette(colors);
    m_preview->setAutoFillBackground(true);
}

FontSetting &FontPage::edited()
{
    TGridSettings &s = m_settings;
    return *std::array{&s.CellFont, &s.HeaderFont, &s.Do1Font,  &s.Do2Font,
                       &s.Do3Font,  &s.Do4Font,    &s.ErrorFont}[size_t(m_item->currentIndex())];
}

} // namespace editor
