/*
 * Turns formula texts into compiled objects and remembers them by the text as written. The public
 * functions differ only in the result type and the kind of text they ask for, and all share
 * compile, which looks in the cache before it parses.
 */
#include "engine/exec/expressions/compiledtexts.h"

#include "engine/base/timing/profiling.h"
#include "formats/expression/firstpass.h"

#include <unordered_map>

namespace engine::exec {
namespace {

using formats::TextKind;

enum ProfileSlot { ExternalSlot = 60, FunctionSlot = 61 };

// At so many texts the cache begins anew; the steps that are running keep what they hold.
constexpr std::size_t mostTextsOfAKind = 2000;

template<typename Compiled>
using Cache = std::unordered_map<QString, Compiled>;

constinit UnitOf<
    std::tuple<Cache<formats::SetPointFormula>, Cache<formats::Expression>, Cache<formats::Assignment>>>
    caches;

template<typename Compiled>
Result<Compiled> compile(const QString &written, TextKind kind)
{
    // The result type picks the cache, so the same text used as an end condition and as an
    // assignment is kept twice, without a clash.
    auto &cache = std::get<Cache<Compiled>>(*caches);
    if (const auto known = cache.find(written); known != cache.end())
        return known->second;

    const bool isExternal = written.startsWith(formats::externalWord, Qt::CaseInsensitive);
    const base::ProfileBracket bracket(isExternal ? ExternalSlot : FunctionSlot);
    if (cache.size() >= mostTextsOfAKind)
        cache.clear();
    // Only a text that ParseFirst accepts is stored; a faulty one is parsed again at each request.
    return formats::ParseFirst(written, kind).map([&](const QString &text) {
        return cache.try_emplace(written, text).first->second;
    });
}

} // namespace

Unit &compiledTextsUnit()
{
    return caches;
}

Result<formats::SetPointFormula> compileSetPoints(const QString &written)
{
    return compile<formats::SetPointFormula>(written, TextKind::StepFormula);
}

Result<formats::Expression> compileExpression(const QString &written)
{
    return compile<formats::Expression>(written, TextKind::EndCondition);
}

Result<formats::Assignment> compileAssignment(const QString &written)
{
    return compile<formats::Assignment>(written, TextKind::Assignment);
}

} // namespace engine::exec
