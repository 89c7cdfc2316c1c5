#pragma once
#include <array>
#include <optional>

#include "ZavfynAugmentedBody.h"
#include "ZavfynAutoPartition_Configuration.h"
#include "ZavfynContext.h"
#include "ZavfynSweepableElementGroup.h"

class ZavMathLine;
class ZavfynSideHashTable;

// What is known about one solid: the sides that its faces were sorted into, and the sweepable elements made of them.
// Owns all of them.
//
//   ZavfynSweepableElementContext context(*body, nullptr, configuration);
//   context.AddSide(faces, {}, ZavfynSweepableElementSide::Plain);  // for every side
//   context.ComputeSweepableElements();
//   for (const auto& group : context.GetSameStartTargetGroups()) ...
class ZavfynSweepableElementContext : public ZavfynPersistentContext {
 public:
  using Side = ZavfynSweepableElementSide;
  using Sides = Side::Sides;
  using Element = ZavfynSweepableElement;
  using Groups = std::vector<std::unique_ptr<ZavfynSweepableElementGroup>>;

  // The operator may come later; it is only asked whether the caller wants to stop.
  ZavfynSweepableElementContext(ZavBody& body, ZavPersistentExtTopOperator* op,
                                ZavSoftwareConfiguration* configuration);
  ~ZavfynSweepableElementContext() override;
  ZavfynSweepableElementContext* CastTofynSweepableElementContext() override { return this; }
  bool IsInterrupted(bool report, int checkpoint, const char* file = "") override;

  // --- Sides ----------------------------------------------------------------------------------------------------
  void AddSide(const ZavListPtrZavFace& faces, const ZavfynSweepableElementSideStoppingZone& fillets, Side::Kind kind);
  void RemoveStoppingFaces(const ZavListPtrZavFace& faces);
  Sides GetSides() const;
  Side* GetSide(int number) const;      // null when there is none
  Side* RequireSide(const Side& like);  // the one with the same faces, which is added when there is none
  // The same body with each of these sets of sides as one side. Its elements are not computed yet.
  std::unique_ptr<ZavfynSweepableElementContext> CreateMergedSidesContext(
      const std::vector<ZavfynSideHashTable>& merged) const;

  // --- Elements -------------------------------------------------------------------------------------------------
  int ComputeSweepableElements();  // 0, or 1 when the caller stopped it
  ZavfynChainMaster* GetElementChain() const { return GetAdmin(0); }
  ZavListPtrZavfynSweepableElement GetSweepableElements() const;
  int GetNbSweepableElements() const { return GetElementChain()->GetNbElts(); }
  Element* GetElementWithFaces(const ZavListPtrZavFace& faces) const;  // exactly these
  void AddInconsistentSweepDirectionFaces(const ZavListPtrZavFace& faces);
  bool IsSameAs(const ZavfynSweepableElementContext& other) const;  // the other one has each of these elements

  // --- Groups of elements, by type from 1 to 5; made when they are first asked for ------------------------------
  const Groups& GetGroups(int type);
  const Groups& GetSameStartTargetGroups() { return GetGroups(3); }
  const Groups& GetParallelCylinderGroups() { return GetGroups(4); }
  const Groups& GetRevolutionGroups() { return GetGroups(5); }
  ZavListPtr<ZavfynSweepableElementGroup> GetGroupsOf(const Element& element, int type);
  ZavListPtrZavfynSweepableElement GetGroupPartners(const Element& element, int type);  // all others in its groups

  // --- Which to cut first, and how: the cutting rules and what they consist of ----------------------------------
  using Elements = ZavListPtrZavfynSweepableElement;
  using Configuration = ZavfynAutoPartition_Configuration;
  // 0 with the method that the rules name for the element, or 1 with method 0 when none of them is left.
  int ChooseCuttingMethod(const Element* element, const std::vector<int>& excluded, Configuration configuration,
                          int& method) const;
  // Replaces the elements by those of the first rule that holds for any; without one they stay as they are. Answers 0.
  int ChooseSweepableElements(const Elements& excluded, Configuration configuration, Elements& elements) const;
  // Keeps those with a feature, by its number from 1 to 40 or by its name. All answer 0.
  int FilterByFeature(int feature, Elements& elements) const;
#define FILTER(Feature, number)                     \
  int FilterBy##Feature(Elements& elements) const { \
    return FilterByFeature(number, elements);       \
  }
  FILTER(Protrusion, 1)
  FILTER(Depression, 2)
  FILTER(Revolution, 3)
  FILTER(Cylinder, 4)
  FILTER(Sphere, 5)
  FILTER(Tore, 6)
  FILTER(NeighbourRevolution, 7)
  FILTER(Closed, 8)
  FILTER(Small, 9)
  FILTER(Large, 10)
  FILTER(RibbonLargeImpact, 11)
  FILTER(RibbonSmallImpact, 12)
  FILTER(NeighbourLargeImpact, 13)
  FILTER(NeighbourSmallImpact, 14)
  FILTER(Floor, 15)
  FILTER(Roof, 16)
  FILTER(Thin, 17)
  FILTER(Smooth, 18)
  FILTER(SmoothOut, 19)
  FILTER(RibbonImpactLtNeighbourImpact, 20)
  FILTER(NeighbourImpactLtRibbonImpact, 21)
  FILTER(BordedByFillet, 22)
  FILTER(NeighbourBordedByFillet, 23)
  FILTER(OneInterfaceIssue, 24)
  FILTER(TwoInterfaceIssues, 25)
  FILTER(InconsistentSweepDir, 26)
  FILTER(GridPatternLack, 27)
  FILTER(NonPlanar, 28)
  FILTER(Planar, 29)
  FILTER(In, 30)
  FILTER(Out, 31)
  FILTER(Thick, 32)
  FILTER(OpposedNeighbours, 33)
  FILTER(ConnectedNeighbours, 34)
  FILTER(PseudoSharp, 35)
  FILTER(OrthogonalConvexNeighbours, 36)
  FILTER(OrthogonalConcaveNeighbours, 37)
  FILTER(HasNeighbours, 38)
  FILTER(HasOnlyOneLoopOnNeighbours, 39)
  FILTER(HasBothConvexAndConcaveNeighbour, 40)
#undef FILTER
  static bool IsSelector(int feature) {
    return feature > 41;
  }                                                            // words that put elements in order, from 42 to 51
  int SortBySelector(int selector, Elements& elements) const;  // answers 0
  // Adds all but the excluded ones and puts the list in the order of ComparePositions.
  void GetCandidateElements(const Elements& excluded, Elements& elements) const;
  // -1, 0 or 1. Along the directions of the body that have a sense, and its inertia axes where the last one has none;
  // by size, thickness and the impacts of ribbon and neighbours.
  int ComparePositions(const Element* first, const Element* second) const;
  int CompareMeasures(const Element* first, const Element* second) const;

  // --- Turned bodies --------------------------------------------------------------------------------------------
  // What a round face, or the flat end of a turned body, turns around; false for others.
  bool GetFaceAxis(const ZavFace* face, ZavMathLine& axis) const;
  void GetFacesOffAxis(const ZavMathLine& axis,
                       ZavListPtrZavFace& faces) const;  // appends all that do not turn around it

  // --- Body -----------------------------------------------------------------------------------------------------
  ZavBody* GetBody() const {
    return GetInputBody();
  }
  const ZavMathAxis& GetInertiaAxis() const {
    return GetAugmentedBody().GetInertiaAxis();
  }
  const ZavfynAPAxisSystem& GetBodyAxisSystem() const {
    return GetAugmentedBody().GetBodyAxisSystem();
  }
  // Diagonals of the boxes around the body and around its vertices: along the main axes, and along its own.
  double GetBodySize() const {
    return GetAugmentedBody().GetSize();
  }
  double GetBodyOrientedSize() const {
    return GetAugmentedBody().GetOrientedSize();
  }

  void Dump(ZavHoxOutput& output) const override;
  // For developers. Writes the dump to a file in the temporary folder, and answers its path; empty when that failed.
  std::string WriteTraceFile(const std::string& suffix = "") const;
  // Marks the borders of all sides, and the faces of bands: blue where the neighbours of a side are clear, else green.
  void ShowSidesAndElements() const;
  void Exchange(ZavOperatorRecord& record);  // reads into a new context
  // For inputs of operators: what is not there is made on the operator's body while it is read.
  static void Exchange(ZavOperatorRecord& record, std::shared_ptr<ZavfynSweepableElementContext>& context);

 private:
  const ZavfynAugmentedBody& GetAugmentedBody() const;
  void CreateSideElements(Side& side, int direction);
  void CombineCrossedElements();
  bool IsNewBand(const Element& combined) const;
  static Element::Crossing GetCrossing(const Element& first, const Element& second);
  void ComputeGroups(int type);
  void ForgetGroups();

  std::vector<std::unique_ptr<Side>> _Sides;
  std::array<std::optional<Groups>, ZavfynSweepableElementGroup::NbTypes> _Groups;
  mutable std::optional<ZavfynAugmentedBody> _AugmentedBody;
};
