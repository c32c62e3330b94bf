/*
 * Reads procedure files into lists that run parallel to their rows, and walks the tree of calls
 * depth first. In TreeWalk, enter finds or loads a file by name, and descend shows its rows to the
 * visitor and enters what they call, one level deeper. Loaded files stay in m_nodes for the length
 * of a walk, while the outcome gathers in m_findings.
 */
#include "engine/start/procedures/calltree.h"

#include "engine/start/compiler/lostparts.h"
#include "engine/start/compiler/steptext.h"
#include "engine/start/files/calledfiles.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/waveform/livelimits.h"
#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

#include <bitset>
#include <map>

namespace engine::start {
namespace {

class TreeWalk
{
public:
    explicit TreeWalk(const RowVisitor &visit) : m_visit(visit) {}

    Result<TreeFindings> from(const QString &name)
    {
        return enter(name, 1).map([&] { return m_findings; });
    }

    Result<TreeFindings> from(const ProcedureFile &root)
    {
        Node node{.file = root};
        m_channel = root.channel;
        return descend(node, 1).map([&] { return m_findings; });
    }

private:
    struct Node {
        ProcedureFile file;
        // How many rows the visitor has had, at whatever depth. If row 3 of a file calls the file
        // itself, the inner round skips rows 0 to 3 and goes on to show row 4, which the outer
        // round then skips in turn.
        int visitedRows = 0;
        // Depths count from 1, so the extra bit makes room for maxCallDepth itself.
        std::bitset<maxCallDepth + 1> metAtDepth;
    };

    Result<void> enter(const QString &name, int depth)
    {
        // Names that differ only in case share one node.
        auto known = m_nodes.find(name.toLower());
        if (known == m_nodes.end()) {
            const Result<std::optional<QByteArray>> content = calledFile(m_channel, name);
            if (!content)
                return failure(content.error());
            // A missing file is a finding, and the walk goes on with the next row; a file that
            // can't be read ends it with an error.
            if (!*content) {
                m_findings.incomplete = true;
                return {};
            }
            Result<ProcedureFile> file = procedureFrom(name, **content);
            if (!file)
                return failure(file.error());
            // A std::map leaves its elements in place when others are added, so the node that an
            // outer descend is still working on stays valid while deeper calls load files.
            known = m_nodes.emplace(name.toLower(), Node{.file = std::move(*file)}).first;
        }
        return descend(known->second, depth);
    }

    // How far the calls of a file reach depends on the depth at which it is met, so they are followed once
    // for each depth.
    Result<void> descend(Node &node, int depth)
    {
        // This must come before the look into metAtDepth, where depth 51 would be out of range. It
        // is also what ends a cycle, which gets one level deeper with each round.
        if (depth > maxCallDepth) {
            m_findings.tooDeep = true;
            return {};
        }
        if (node.metAtDepth[depth])
            return {};
        node.metAtDepth[depth] = true;

        for (int row = 0; row < std::ssize(node.file.rows) && !m_findings.stopped; ++row) {
            if (row == node.visitedRows) {
                ++node.visitedRows;
                m_findings.stopped = !m_visit(node.file, row);
            }
            // The flag is shared by all levels, so once the visitor has stopped, the outer loops
            // end as well.
            if (m_findings.stopped || node.file.calls[row].isEmpty())
                continue;
            if (Result<void> entered = enter(node.file.calls[row], depth + 1); !entered)
                return entered;
        }
        return {};
    }

    // Only a reference: the visitor has to outlive the walk.
    const RowVisitor &m_visit;
    std::optional<int> m_channel;
    std::map<QString, Node> m_nodes;
    TreeFindings m_findings;
};

} // namespace

Result<ProcedureFile> readProcedureFile(const QString &path)
{
    return platform::readFile(path).and_then(
        [&](const QByteArray &content) { return procedureFrom(platform::fileNameOf(path), content); });
}

Result<ProcedureFile> procedureFrom(const QString &name, const QByteArray &content)
{
    Result<formats::TReadProcFile> reader =
        formats::TReadProcFile::fromBytes(content, formats::ProcedureVariant::Engine);
    if (!reader)
        return failure(reader.error());

    ProcedureFile file{.name = name, .description = platform::trim(reader->Description), .content = content};
    for (records::StepParam row{}; reader->Read000(row);) {
        // The number of rows so far is the index of the present one, so file.rows must grow last
        // in this loop. Each of the other lists gets exactly one entry per round, an empty one
        // where nothing applies, or their indices would no longer match the rows.
        const formats::StepParamStr &texts = reader->ProcArrayStr[file.rows.size()];
        const QString called = platform::trim(texts.Value);
        file.calls.push_back(platform::fieldText(row.SType) == u"SubRout " ? called + procedureExtension
                                                                           : QString());
        file.pulseProfiles.push_back(isEmlp(stepKindOf(row)) ? called : QString());
        file.sweepSetUps.push_back(textOf(row.SType) == analyzerAlias ? called : QString());
        const formats::LimitParamStr &limit = texts.Limit.front();
        file.canLimits.push_back(platform::trim(limit.Mode) == canLimitMode ? limit.Value : QString());
        file.formulas.push_back(formulasOf(row, texts));
        file.lostParts.push_back(lostPartOf(row, texts, reader->IsWB000Format));
        file.deviceValues.push_back(deviceValuesOf(row, texts));
        file.formulaTargets.push_back(formulaTargetOf(row, texts, int(file.rows.size())));
        file.rows.push_back(row);
    }
    return file;
}

Result<TreeFindings> walkCallTree(const QString &name, const RowVisitor &visit)
{
    return TreeWalk(visit).from(platform::trim(name));
}

Result<TreeFindings> walkCallTree(const ProcedureFile &root, const RowVisitor &visit)
{
    return TreeWalk(visit).from(root);
}

} // namespace engine::start
