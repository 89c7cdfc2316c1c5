#pragma once
// Features that change the body built so far: splits and fillets.

#include <TopoDS_Shape.hxx>

class ZavIPJexDigitizationEdgeFillet;
class ZavIPJexDigitizationSplit;

inline namespace kernel {

// Cuts along the surface of a split. What lies to the right of its profile goes, seen against its direction, or else
// stays alone.
TopoDS_Shape SplitBy(const TopoDS_Shape& body, const ZavIPJexDigitizationSplit& split);

// The edges near the places, which may be parts of longer ones.
TopoDS_Shape WithRounds(const TopoDS_Shape& body, const ZavIPJexDigitizationEdgeFillet& fillet);

}  // namespace kernel
