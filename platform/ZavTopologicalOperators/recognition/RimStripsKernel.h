#pragma once
// Strips along the rims of a solid, where rounds lead from its top or bottom into its sides.

#include <set>

#include "CutSurfacesKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// No column between the skins of a solid can end on such a round, where end and wall run on into each other. A wall
// below its inner border parts what lies outside, which is swept along the rim: from one corner of the outline to the
// next. A rim without corners is cut twice, so that no strip meets itself. A dome that leads from its top to an upright
// border is such a rim, too, with its wall in the middle.
class RimStrips {
 public:
  RimStrips(const FaceGraph& graph, const gp_Dir& up, bool areWanted = true);

  bool IsRound(int face) const { return _IsRound[face]; }
  bool IsBetweenRounds(int link) const;
  // Where the top or the bottom runs on into a round, and whether the inner wall of a strip stands there.
  bool IsInnerBorder(int link) const { return _IsInnerBorder[link]; }
  bool HasWall(int link) const { return _IsLeading[link] && !HasMiddle(RoundBeside(link)); }
  // Balls between rounds have no side along the inner border: there the wall stands in the middle of the rounds.
  bool HasMiddle(int face) const { return _HasMiddle[face]; }

  // Walls that part the columns of a solid from each other and from its strips, with those between strips.
  std::vector<CutSurface> WithEnds(const TopoDS_Shape& solid, const std::vector<CutSurface>& walls) const;

 private:
  struct End {  // where strips meet: upright, from the inner side of the rim outwards
    gp_Pnt from, inside;
    gp_Dir out;
  };
  double SlopeAt(int face, const gp_Pnt& point) const;
  bool IsRoundToSide(int face) const;
  bool LeadsInwards(int link) const;
  int RoundBeside(int border) const;
  void LeaveNarrowOnes();
  void MarkDomes();
  bool IsCutInto(int dome, int link) const;
  std::vector<std::vector<int>> FindBorders() const;
  std::set<int> CornersOf(const std::vector<int>& border) const;
  std::vector<int> FindCrossings(int corner) const;
  std::vector<End> FindEnds() const;
  End EndAtCorner(int corner, int crossing) const;
  End EndBeside(int border) const;
  End EndOnDome(int dome) const;
  bool IsSharp(int corner, const std::vector<int>& border) const;
  TopoDS_Face WallAt(const End& end, const TopoDS_Shape& piece) const;

  const FaceGraph _Graph;
  const gp_Dir _Up;
  std::vector<bool> _IsRound, _HasMiddle, _IsDome;  // by face
  std::vector<bool> _IsInnerBorder, _IsLeading;     // by link; leading: no wider round lies on the other side
};

}  // namespace kernel
