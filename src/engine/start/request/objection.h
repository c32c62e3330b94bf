#pragma once

#include "engine/base/neighbours/startrequest.h"

#include <tl/expected.hpp>

namespace engine::start {

// Why a request is turned down.
struct Objection {
    StartResult code;
    QString text;
};

using Checked = tl::expected<void, Objection>;

inline tl::unexpected<Objection> objection(StartResult code, QString text)
{
    return tl::unexpected(Objection{code, std::move(text)});
}

inline Objection fileFailure(QString sentence)
{
    return {StartResult::FileFailure, "The test was not started. " + sentence};
}

// Tells whoever asked, unless the request is silent, and returns the objection's code.
StartResult ReportStartError(const StartRequest &request, const Objection &objection);

} // namespace engine::start
