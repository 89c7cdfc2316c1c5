#pragma once
#include <BOPAlgo_PaveFiller.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepAlgoAPI_Splitter.hxx>
#include <TopoDS_Shape.hxx>
#include <functional>
#include <memory>

inline namespace kernel {

// The kernel's own search, with exact curves between round surfaces.
class ExactSearch : public BOPAlgo_PaveFiller {
  void PerformFF(const Message_ProgressRange& range) override;
};

// Finds where shapes cross each other, for the builders of the kernel that cut them there. Pairs that are known to meet
// along common edges alone are left out: smooth neighbours would take it longest.
class CrossingSearch : public BOPAlgo_PaveFiller {
 public:
  using Pair = std::function<bool(const TopoDS_Shape&, const TopoDS_Shape&)>;
  explicit CrossingSearch(Pair isKnown) : _IsKnown(std::move(isKnown)) {}

 private:
  void Init(const Message_ProgressRange& range) override;
  void PerformEF(const Message_ProgressRange& range) override;
  void PerformFF(const Message_ProgressRange& range) override;
  void HeedAllFaces();

  const Pair _IsKnown;
};

// The kernel's own, but edges that are rough beside a small free-form face count as fine ones there: what lies within
// their tolerance is compared in smallest pieces, for minutes, in which nobody can stop it.
//
// Where the effort that is left would not do for all pairs that are near each other, none is compared.
class FineSearch : public BOPAlgo_PaveFiller {
 protected:
  void Init(const Message_ProgressRange& range) override;
  void EndIfHopeless();

 private:
  void PerformEF(const Message_ProgressRange& range) override;
};

// Between solids and walls in their inside, which end on their faces and run through none of these: only where the
// walls end has to be found, and only beside the faces that they end on.
class WallSearch : public FineSearch {
 public:
  WallSearch() { SetGlue(BOPAlgo_GlueShift); }

 private:
  void Init(const Message_ProgressRange& range) override;
};

// Splits solids with such a search.
template <class Search>
struct CrossingsBy {
  Search search;
};
template <class Search>
class SplitterBy : CrossingsBy<Search>, public BRepAlgoAPI_Splitter {
 public:
  SplitterBy() : BRepAlgoAPI_Splitter(CrossingsBy<Search>::search) {}
  void Build(const Message_ProgressRange& range) override;
};
using FineSplitter = SplitterBy<FineSearch>;

// Cuts solids by such walls, in a fraction of the time. The solids are its only argument, the walls its tools.
class WallSplitter : public SplitterBy<WallSearch> {
 public:
  WallSplitter() { SetGlue(BOPAlgo_GlueShift); }
  bool DoAllPart();  // each wall has a solid on both sides: else some of them were others
};

// The kernel's own, but no edge is compared with a face that it passes by: beside a long free wall each such pair takes
// up to a second, in which nobody can stop it.
class NearSearch : public BOPAlgo_PaveFiller {
  void Init(const Message_ProgressRange& range) override;
};

// Joins solids or cuts them from each other with that search.
struct NearCrossings {
  NearSearch search;
};
class NearBoolean : NearCrossings, public BRepAlgoAPI_BooleanOperation {
 public:
  NearBoolean() : BRepAlgoAPI_BooleanOperation(search) {}
  void Build(const Message_ProgressRange& range) override;
};

// For a search of the kernel's own: counts the work on free-form curves in which faces cross, while which nobody is
// asked whether to go on.
void SpendForCurves(BOPAlgo_PaveFiller* search);

// What a skin is made of: its shells, and faces that belong to none.
TopTools_ListOfShape SheetsOf(const TopoDS_Shape& skin);

// Where a solid and a skin in one piece cross each other, for builders that take that from outside. Among free forms it
// takes nearly all their time, and whoever splits a solid asks for it twice: for the faces that are cut, and for the
// pieces. An edit finds it once.
std::shared_ptr<BOPAlgo_PaveFiller> CrossingsOf(const TopoDS_Shape& solid, const TopoDS_Shape& sheet);

}  // namespace kernel
