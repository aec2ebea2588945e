#include "VekConnectSupport.h"

#include "VekConnectView.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnectTool.h"

VekSurLimits VekConnectSupport::GetSurLimits() const { return hasLimits ? surLimits : surface->GetLimits(); }

// For the framework, which knows no blends. Tools with a spine add theirs here.
static const VekConnectView::Registration registration({
    [](const VekConnectTool* tool) { return tool->GetType(); },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectSupport* support) { return support->surface; },
    [](const VekConnectSupport* support) { return support->curve; },
});
