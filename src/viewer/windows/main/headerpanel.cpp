/*
 * Builds the panel from a table of places: each entry gives a caption label and a value label, and
 * the constructor pairs the value label with the member of HeaderTexts that it shows. setTexts
 * then walks these pairs, so that a further field needs only a table entry and its member. The
 * status line and the SMB header lie below, outside the table, and have setters of their own.
 */
#include "viewer/windows/main/headerpanel.h"

#include "widgets/fields/controls.h"

#include <QEvent>
#include <QGridLayout>
#include <QTextDocument>

namespace viewer {
namespace {

// Each holds a caption and, beside it, a value.
enum Block { Identity = 0, Procedure = 2, Geometry = 4, Limits = 6, ColumnCount = 8 };
// The entries of the table take rows 0 to 4.
constexpr int statusRow = 5, smbRow = 6;

struct Place {
    const char *name, *caption;
    QString HeaderTexts::*text;
    int row, block, columns = 1;
};
// The value begins one column after its caption. The comment's spans 7 columns, 1 to 7; the
// procedure's spans 3, from 3 to 5, and ends before the caption of Limits in column 6.
constexpr Place places[] = {
    {"NameLabel", "Name:", &HeaderTexts::name, 0, Identity},
    {"ChLabel", "Channel:", &HeaderTexts::channel, 1, Identity},
    {"IDLabel", "Tester:", &HeaderTexts::tester, 2, Identity},
    {"StartLabel", "Started:", &HeaderTexts::started, 3, Identity},
    {"CommentLabel", "Comment:", &HeaderTexts::comment, 4, Identity, ColumnCount - 1},
    {"ProcLabel", "Procedure:", &HeaderTexts::procedure, 0, Procedure, 3},
    {"DescLabel", "Description:", &HeaderTexts::description, 1, Procedure, 3},
    {"SCapLabel", "Mass", &HeaderTexts::mass, 2, Procedure},
    {"CRateLabel", "C Rate", &HeaderTexts::cRate, 3, Procedure},
    {"AreaLabel", "Area", &HeaderTexts::area, 2, Geometry},
    {"VolumeLabel", "Volume", &HeaderTexts::volume, 3, Geometry},
    {"MaxVLabel", "Ch. max. V:", &HeaderTexts::maxV, 0, Limits},
    {"MaxILabel", "Ch. max. I:", &HeaderTexts::maxI, 1, Limits},
    {"MinVLabel", "DisCh. min. V:", &HeaderTexts::minV, 2, Limits},
    {"MinILabel", "DisCh. max. I:", &HeaderTexts::minI, 3, Limits},
};

} // namespace

HeaderPanel::HeaderPanel() : m_layout(new QGridLayout(this))
{
    setObjectName("Panel1");
    setFrameStyle(StyledPanel | Sunken);
    m_layout->setVerticalSpacing(2);
    for (const Place &place : places) {
        addCaption(place.name + QString("Caption"), place.caption, place.row, place.block);
        m_values.emplace_back(addValue(place.name, place.row, place.block + 1, place.columns), place.text);
    }
    // Only the value columns 1, 3, 5 and 7 stretch, in the ratio 3:2:2:1. The captions' columns
    // get no share of the spare width.
    for (const auto &[block, share] : {std::pair(Identity, 3), {Procedure, 2}, {Geometry, 2}, {Limits, 1}})
        m_layout->setColumnStretch(block + 1, share);
    // Has no caption, so it starts in column 0 and spans 0 to 6, which leaves column 7 for
    // Details.
    StatusLabel = addValue("StatusLabel", statusRow, Identity, ColumnCount - 1);
    QLabel *details = addCaption("DetailsLabel", "Details", statusRow, ColumnCount - 1);
    details->setCursor(Qt::PointingHandCursor);
    details->setToolTip("Click for the versions of the programs that wrote the file");
    // A label has no signal for a click, so the press is caught in eventFilter.
    details->installEventFilter(this);
    m_smbCaption = addCaption("SMBCaption", "SMB hdr:", smbRow, Identity);
    SMBLabel = addValue("SMBLabel", smbRow, Identity + 1, ColumnCount - 1);
    // Replaces the limit of two lines that addValue has set.
    SMBLabel->setMaximumHeight(3 * fontMetrics().lineSpacing());
    setSmbHeader({});
}

QLabel *HeaderPanel::addCaption(const QString &name, const QString &caption, int row, int column)
{
    QLabel *made = widgets::label(name, caption);
    widgets::setEmphasis(*made, font().pointSize());
    m_layout->addWidget(made, row, column, Qt::AlignTop);
    return made;
}

// No text of a file widens the window: a long one wraps, or else is cut and has its hint.
QLabel *HeaderPanel::addValue(const QString &name, int row, int column, int columns)
{
    QLabel *made = widgets::label(name);
    // Makes the layout disregard the width of the text, which would otherwise push the window
    // wider.
    made->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    // Only a value across several columns wraps; one in a single column is cut.
    made->setWordWrap(columns > 1);
    made->setMaximumHeight(2 * fontMetrics().lineSpacing());
    made->setAlignment(Qt::AlignTop);
    m_layout->addWidget(made, row, column, 1, columns);
    return made;
}

void HeaderPanel::setTexts(const HeaderTexts &texts)
{
    for (const auto &[label, text] : m_values) {
        label->setText(texts.*text);
        // The conversion escapes the text, so that characters such as < from a file appear as they
        // are instead of acting as markup. An empty value gets no hint.
        label->setToolTip(label->text().isEmpty() ? QString() : Qt::convertFromPlainText(label->text()));
    }
}

void HeaderPanel::setStatusLine(const QString &text)
{
    StatusLabel->setText(text);
}

void HeaderPanel::setSmbHeader(const QString &text)
{
    SMBLabel->setText(text);
    // Normal white space lets a long header wrap in its hint; the default would keep it on one
    // line.
    SMBLabel->setToolTip(Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal));
    for (QLabel *label : {m_smbCaption, SMBLabel})
        label->setVisible(!text.isEmpty());
}

bool HeaderPanel::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress) // of a double click, the first half
        Q_EMIT detailsAsked();
    // False lets the label have the event as well. The filter sits on the Details label alone, so
    // the watched object needs no check.
    return false;
}

} // namespace viewer
