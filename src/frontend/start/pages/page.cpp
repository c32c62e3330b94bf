/*
 * Gives the pages of the start dialog their layout and the functions that make their fields. A
 * maker creates a widget and registers what is needed later, such as a check, a step for reset or
 * a place among the history lists. reset() runs the steps and then fills the lists from the
 * history file; StoreComboHistory() writes back what history() returns. The FieldChecks object is
 * held by reference and has to outlive its use by the page.
 */
#include "frontend/start/pages/page.h"

#include "controls/groupbox.h"
#include "formats/storedtexts.h"
#include "frontend/start/rules/offers.h"
#include "frontend/startup/state/state.h"
#include "platform/time/datetime.h"
#include "records/vocabulary.h"
#include "widgets/fields/controls.h"

#include <QApplication>
#include <QBoxLayout>
#include <QTimer>

namespace frontend::start {
namespace {

constexpr char randomName[] = "Random";
constexpr int widestCode = 5;

Result<void> checkNumber(const QString &text)
{
    return widgets::typedNumber(text) ? Result<void>() : failure(text + " is not a valid number.");
}

QString maximumText(int characters)
{
    return QString("Max %1 characters.").arg(characters);
}

// The returned function reads the field when it runs, not when it is made. Letters are checked
// first and the page's own check only if they pass; with no check given, the letters alone decide.
template<typename Text>
std::function<Result<void>()> checkOf(const std::function<Result<void>(const QString &)> &check, Text text)
{
    return [=] {
        return formats::checkLetters(text()).and_then([&] { return check ? check(text()) : Result<void>(); });
    };
}

} // namespace

Page::Page(const QString &name, QString historyFile, widgets::FieldChecks &checks)
    : m_checks(checks), m_historyFile(std::move(historyFile))
{
    setObjectName(name);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_top);
    auto *columns = new QHBoxLayout;
    layout->addLayout(columns);
    columns->setSpacing(fontMetrics().height());
    columns->addWidget(m_left, 1);
    columns->addWidget(m_right, 1);
}

void Page::reset()
{
    for (const auto &resetField : m_resets)
        resetField();
    const std::vector<HistorySection> sections = readHistory(historyPath());
    for (const auto &[heading, box] : m_lists)
        box->setEntries(entriesUnder(sections, heading));
}

Result<void> Page::StoreComboHistory() const
{
    return m_historyFile.isEmpty() ? Result<void>() : writeHistory(historyPath(), history());
}

// Finds the field by the object name that entries() reports, so a page whose name field is a plain
// QLineEdit needs no version of its own.
void Page::setFileName(const QString &name)
{
    auto *field = findChild<QLineEdit *>(entries().name.field);
    if (field && field->isEnabled())
        field->setText(name);
}

std::vector<HistorySection> Page::history() const
{
    std::vector<HistorySection> sections;
    for (const auto &[heading, box] : m_lists)
        sections.push_back({heading, box->entries()});
    return sections;
}

QString Page::historyPath() const
{
    return systemFile(m_historyFile);
}

Page::Check Page::atMost(int characters)
{
    return
        [=](const QString &text) { return formats::checkLength(text, characters, maximumText(characters)); };
}

Page::Check Page::fitting(int characters)
{
    return [=](const QString &text) { return formats::checkFits(text, characters, maximumText(characters)); };
}

Page::Check Page::shortName(int characters)
{
    return [=](const QString &text) {
        return text.size() <= characters ? Result<void>() : failure(maximumText(characters));
    };
}

// The length is tested first: for a count of 3, "12" gives "Must be 3 digits." and "12a" gives "a
// is not a valid digit." Only 0 to 9 pass; QChar::isDigit() would let in digits of other scripts.
Page::Check Page::digits(int count)
{
    return [count](const QString &text) -> Result<void> {
        if (text.size() != count)
            return failure(QString("Must be %1 digits.").arg(count));
        const auto other = std::ranges::find_if(text, [](QChar c) { return c < u'0' || c > u'9'; });
        return other == text.end() ? Result<void>() : failure(*other + QString(" is not a valid digit."));
    };
}

QLineEdit *Page::text(const QString &name, Check check)
{
    QLineEdit *field = widgets::textField(name);
    m_checks.add(field, {.check = checkOf(check, [field] { return field->text(); })});
    m_resets.push_back([field] { field->clear(); });
    return field;
}

// initial is called here for the width and again at each reset, so it has to work while the page
// is still being built. Five characters and two spare ones set the least width: "12345678" is
// measured as "1234500".
QLineEdit *Page::selectedOnEntry(const QString &name, Check check, std::function<QString()> initial)
{
    QLineEdit *field = widgets::textField(name);
    field->setMinimumWidth(field->fontMetrics().horizontalAdvance(initial().left(widestCode) + "00"));
    m_checks.add(field, {.check = checkOf(check, [field] { return field->text(); }),
                         .entered = [field] { selectOnEntry(field); }});
    m_resets.push_back([field, initial] { field->setText(initial()); });
    return forCodes(field);
}

// "Random" fills a field that is left blank and vanishes on entry, so the operator needn't delete
// it; the same word typed by hand is cleared too. A reset puts the default file name there
// instead.
QLineEdit *Page::nameOrRandom(const QString &name)
{
    QLineEdit *field = widgets::textField(name);
    const auto entered = [field] {
        if (field->text() == randomName)
            field->clear();
    };
    const auto left = [field] {
        if (field->text().trimmed().isEmpty())
            field->setText(randomName);
    };
    m_checks.add(field, {.entered = entered, .left = left});
    m_resets.push_back([field] { field->setText(defaultFileName()); });
    return forCodes(field);
}

// The heading ties the box to its section of the history file. m_lists keeps the order of these
// calls, and Page::history() returns the sections in that order.
HistoryBox *Page::list(const QString &name, const QString &heading, HistoryOrder order, Check check)
{
    auto *box = new HistoryBox(name, order);
    m_checks.add(box, {.check = checkOf(check, [box] { return box->currentText(); }),
                       .left = [box] { box->AddToHistory(); }});
    m_lists.emplace_back(heading, box);
    return box;
}

HistoryBox *Page::names(const QString &name, const QString &heading, HistoryOrder order, Check check)
{
    return forCodes(list(name, heading, order, std::move(check)));
}

HistoryBox *Page::numbers(const QString &name, const QString &heading)
{
    HistoryBox *box = list(name, heading, HistoryOrder::ByValue, checkNumber);
    box->setInputMethodHints(Qt::ImhFormattedNumbersOnly); // its line takes them from there
    return box;
}

controls::DateTimePickerX *Page::today(const QString &name)
{
    auto *picker = new controls::DateTimePickerX(name);
    // Cutting the fraction leaves the whole day: 45000.75 becomes 45000.
    m_resets.push_back([picker] { std::ignore = picker->SetDateTime(std::floor(platform::now())); });
    return picker;
}

ChamberList *Page::addChamberList(widgets::Form *form, const QString &name)
{
    m_chambers = form->add("Chamber no.", new ChamberList(name));
    // The step reads m_chambers when it runs, so a page can have one chamber list; after a second
    // call the first list would no longer be loaded.
    m_resets.push_back([this, form] {
        m_chambers->LoadEVCombo();
        form->setRowVisible(m_chambers, settings().Environmental_Chamber > 0
                                            && settings().Special_GUI != records::TwoFiringSupplies);
    });
    return m_chambers;
}

widgets::Form *Page::group(const QString &name)
{
    auto *form = new widgets::Form;
    m_right->add({}, new controls::GroupBoxX(name, {}, form));
    return form;
}

// The timer has the field as its context, so the late selection is dropped if the field is deleted
// first.
void Page::selectOnEntry(QLineEdit *field)
{
    field->selectAll();
    // The click that brought the focus is still to place the cursor.
    if (QApplication::mouseButtons() != Qt::NoButton)
        QTimer::singleShot(0, field, &QLineEdit::selectAll);
}

Entry<QString> entryOf(const QLineEdit *field)
{
    return {field->text(), field->objectName()};
}

// isVisible() needs the parents shown as well, so for a page that is not shown this returns an
// empty list, whatever its fields hold.
std::vector<TypedNumber> numbersIn(std::initializer_list<std::pair<const QLineEdit *, Unit>> fields)
{
    std::vector<TypedNumber> numbers;
    for (const auto &[field, unit] : fields) {
        if (field->isVisible() && field->isEnabled())
            numbers.push_back({field->text(), unit, field->objectName()});
    }
    return numbers;
}

} // namespace frontend::start
