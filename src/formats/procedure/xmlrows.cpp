/*
 * Turns the XML text of a procedure into rows. The document is first flattened into a vector of
 * nodes in document order; Element is a light pointer into it, through which the read functions
 * look up children by name. LoadXmlRows fills the header, then the text rows, and derives the
 * fixed rows from these at the end. The vector must outlive the Elements and must not grow while
 * they are in use. Absent elements read as empty text or 0, so only damaged XML gives a failure.
 */
#include "formats/procedure/xmlrows.h"

#include "formats/procedure/fixedrows.h"
#include "formats/procedure/xmltext.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QXmlStreamReader>

namespace formats {
namespace {

// The whole document as one flat list of elements, each followed by its descendants.
struct Node {
    QString name;
    QString text;
    size_t descendants = 0;
};

// A missing element has no text and no children.
class Element
{
public:
    explicit Element(const Node *node = nullptr) : m_node(node) {}

    QString name() const { return m_node ? m_node->name : QString(); }
    QString text() const { return m_node ? m_node->text : QString(); }
    int number() const { return platform::parseInt(text()).value_or(0); }
    // Keeps the low byte of the first character, the counterpart of the Latin-1 conversion in the
    // writer.
    char character() const { return text().isEmpty() ? '\0' : char(m_node->text.front().cell()); }

    // Finds direct children only, by exact case, and the first if several share the name. For a
    // missing element begin() and end() are both null, so lookups can be chained without a check.
    Element operator[](QStringView name) const
    {
        for (const Node *child = begin(); child != end(); child = behind(child)) {
            if (child->name == name)
                return Element(child);
        }
        return Element();
    }

    // Reads the first children, whatever their names, into `targets`; returns how many there were room for.
    template<typename Targets, typename Read>
    int readChildren(Targets &&targets, Read read) const
    {
        size_t count = 0;
        for (const Node *child = begin(); child != end() && count < targets.size(); child = behind(child))
            targets[count++] = read(Element(child));
        return int(count);
    }

private:
    // Steps over a whole subtree. In a list a, b, c, d, where a holds b and d, and b holds c, b at
    // 1 has one descendant, so 1 + 1 + 1 = 3 leads to d. For a the result is 0 + 3 + 1 = 4, the
    // end of the list.
    static const Node *behind(const Node *node) { return node + node->descendants + 1; }
    const Node *begin() const { return m_node ? m_node + 1 : nullptr; }
    const Node *end() const { return m_node ? behind(m_node) : nullptr; }

    const Node *m_node;
};

Result<std::vector<Node>> parse(const QByteArray &content)
{
    QXmlStreamReader xml(content);
    // Prefixes are then plain parts of the names, and an undeclared one is no error.
    xml.setNamespaceProcessing(false);
    std::vector<Node> nodes;
    std::vector<size_t> open;
    while (!xml.atEnd()) {
        const auto token = xml.readNext();
        if (token == QXmlStreamReader::StartElement) {
            open.push_back(nodes.size());
            nodes.push_back({xml.qualifiedName().toString(), {}});
        } else if (token == QXmlStreamReader::EndElement && !open.empty()) {
            // At this moment the list ends with the element's last descendant, so the distance in
            // positions counts them.
            nodes[open.back()].descendants = nodes.size() - open.back() - 1;
            open.pop_back();
        } else if (token == QXmlStreamReader::Characters && !open.empty()
                   && open.back() + 1 == nodes.size()) {
            // Only text before the first child element is kept; blanks between children are
            // dropped.
            nodes.back().text += xml.text();
        }
    }
    // LoadXmlRows takes the first node as the root, so an empty list has to fail here.
    if (xml.hasError() || nodes.empty()) {
        return failure(QString("The procedure is damaged in line %1 (%2) Restore it from a copy.")
                           .arg(xml.lineNumber())
                           .arg(xml.errorString()));
    }
    return nodes;
}

// Eight zeros for a name that is no limit.
QString limitCode(const QString &name, ProcedureVariant variant)
{
    constexpr QStringView smbVolt = u"SMBVolt ";
    constexpr QStringView codes[] = {u"Voltage ", u"Current ", u" Power  ", u" Resis  ",
                                     u"  CAN   ", u"RptCnt  ", u"SupprCnt", smbVolt};
    for (const QStringView code : codes) {
        const bool known = code != smbVolt || variant == ProcedureVariant::Standard;
        // Padding and case don't matter: "power" gives " Power  ". In the engine's variant
        // "SMBVolt" goes on to the zeros.
        if (known && code.trimmed().compare(name, Qt::CaseInsensitive) == 0)
            return code.toString();
    }
    return QString(smbVolt.size(), u'\0');
}

EndParamStr readEnd(Element entry, bool inFirstStep)
{
    EndParamStr end;
    end.SType = entry[u"EndType"].text();
    end.Oper = entry[u"Oper"].text();
    end.Value = entry[u"Value"].text();
    end.Step = entry[u"Step"].text();
    if (entry[u"SpecialType"].text() == u"CAN")
        end.aiId = "CAN";
    end.ChanSafetyEnd = inFirstStep && entry[u"ChanSafetyEnd"].text().toUpper() == u"TRUE";
    return end;
}

StepParamStr readStep(Element element, bool isFirst, ProcedureVariant variant)
{
    StepParamStr step;
    step.SType = element[u"StepType"].text();
    // The comparison includes the padding, so only this eight-character form is renamed.
    if (step.SType == u"  EDA   ")
        step.SType = "  FRA   ";
    step.Mode = element[u"StepMode"].text();
    step.Value = element[u"StepValue"].text();
    element[u"Limits"].readChildren(step.Limit, [&](Element limit) {
        return LimitParamStr{limitCode(limit.name(), variant), limit.text()};
    });
    element[u"Ends"].readChildren(step.Ends, [&](Element entry) { return readEnd(entry, isFirst); });
    element[u"Reports"].readChildren(step.Report, [](Element entry) {
        return ReportParamStr{entry[u"ReportType"].text(), entry[u"Value"].text()};
    });
    step.Range = element[u"Range"].character();
    step.Option1 = element[u"Option1"].character();
    step.Option2 = element[u"Option2"].character();
    step.Option3 = element[u"Option3"].character();
    if (variant == ProcedureVariant::Standard)
        step.Option4 = element[u"Option4"].character();
    step.Listing = element[u"StepNote"].text();
    return step;
}

void readHeader(Element header, TReadProcFile &procedure)
{
    const Element version = header[u"ProcedureWorkbenchVersion"];
    procedure.WBV1 = quint16(version[u"major"].number());
    procedure.WBV2 = quint16(version[u"minor"].number());
    procedure.WBV3 = quint16(version[u"release"].number());
    procedure.WBV4 = quint16(version[u"build"].number());
    procedure.FileFormatVersion = header[u"FileFormatVersion"][u"WBVersion"].number();
    procedure.Description = header[u"ProcDesc"][u"desc"].text();
    procedure.ProcArrayStr[0].Listing = procedure.Description;
    const bool veskEng = platform::trim(header[u"SpecialMode"][u"mode"].text()) == veskEngMode;
    procedure.ProcArray[0] = fixedHeaderRow(procedure.Description, veskEng);
}

} // namespace

Result<TReadProcFile> LoadXmlRows(const QByteArray &content, ProcedureVariant variant)
{
    const auto nodes = parse(content);
    if (!nodes)
        return failure(nodes.error());
    const Element root(nodes->data());

    TReadProcFile procedure;
    procedure.IsWB000Format = false;
    readHeader(root[u"header"], procedure);
    bool isFirst = true;
    // The span leaves out row 0, so the first step lands in row 1 and Count is the index of the
    // last row filled. Children are read in document order, so the exchange yields true for the
    // first step only.
    procedure.Count =
        root[u"ProcSteps"].readChildren(std::span(procedure.ProcArrayStr).subspan(1), [&](Element step) {
            return readStep(step, std::exchange(isFirst, false), variant);
        });
    // Needs the finished text rows; rows behind Count keep their defaults.
    for (int row = 1; row <= procedure.Count; ++row)
        procedure.ProcArray[row] = fixedRow(procedure.ProcArrayStr[row], variant);
    return procedure;
}

} // namespace formats
