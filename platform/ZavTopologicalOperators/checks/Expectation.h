#pragma once
#include <cmath>
#include <optional>
#include <vector>

#include "ChangeReport.h"
#include "ZavBody.h"
#include "ZavMathTransformation.h"
#include "ZavRefusals.h"

// What an operation means to change. All else stays: no face, volume or wall goes that nobody named. A new operation is
// judged by stating this; the defaults are the strictest.
//
//   Expectation expected;
//   expected.moves = {{faces, way}};
//   expected.mayCut = true;  // a blade goes through
//   if (const ZavReason fault = expected.FindFault(change); !fault.IsNone()) …
struct Expectation {
  using Faces = ZavListPtrZavFace;

  // --- Volumes ----------------------------------------------------------------------------------------------------
  bool mayEmpty = false;  // some may go
  bool mayCut = false;    // one may become several
  bool mayJoin = false;   // those that share a wall may become one
  bool mayPart = false;   // they may lose the wall

  // --- The faces that it names ------------------------------------------------------------------------------------
  // Each gets where its way leads, or has left the solid on it.
  struct Move {
    Faces faces;
    ZavMathTransformation way;
  };
  std::vector<Move> moves = {};
  struct Replacement {
    Faces faces;
    const ZavBody* skin;  // in their place
  };
  std::vector<Replacement> replacements = {};
  bool knowsAll = false;  // nothing else moves: this tells how much the solid can have gained
  bool removes = false;   // they go, and what hangs on them
  bool resizes = false;   // rounds among them get another size
  bool rounds = false;    // sharp edges get rounds or bevels

  // --- The whole --------------------------------------------------------------------------------------------------
  bool mayComeAnywhere = false;  // new faces: it takes time to see whether they run through others
  bool mayGape = false;          // they meet as loosely as the caller allows
  struct Volume {
    double least = 0, most = HUGE_VAL;
    bool IsKnown() const { return least > 0 || most < HUGE_VAL; }
    bool Holds(const ZavBody& body) const {
      const double volume = IsKnown() ? body.GetVolume() : 0;  // measuring it takes a while
      return volume >= least && volume <= most;
    }
  };
  Volume volume = {};

  bool MovesFaces() const { return !moves.empty() || !replacements.empty(); }
  std::optional<ZavMathTransformation> WayOf(const ZavFace* face) const;
  std::optional<ZavMathVector> ShiftOf(const ZavFace* face) const;  // of one that does not turn

  // Why a result cannot be right, in words; empty when it can. Looks at what changed, not at the whole body.
  ZavReason FindFault(const ChangeReport& change) const;
  // Of that, what became of the volumes: all there is to ask where each was edited, and judged, by itself.
  ZavReason FindFaultOfVolumes(const ChangeReport& change) const;
  // And whether the moved faces are where they should be.
  bool HaveArrived(const ChangeReport& change) const;
};
