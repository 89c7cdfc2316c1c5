#pragma once
#include <array>
#include <optional>

#include "ZavfynAugmentedBody.h"
#include "ZavfynContext.h"
#include "ZavfynSweepableElementGroup.h"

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

  // --- Body -----------------------------------------------------------------------------------------------------
  ZavBody* GetBody() const { return GetInputBody(); }
  const ZavMathAxis& GetInertiaAxis() const { return GetAugmentedBody().GetInertiaAxis(); }
  const ZavfynAPAxisSystem& GetBodyAxisSystem() const { return GetAugmentedBody().GetBodyAxisSystem(); }
  // Diagonals of the boxes around the body and around its vertices: along the main axes, and along its own.
  double GetBodySize() const { return GetAugmentedBody().GetSize(); }
  double GetBodyOrientedSize() const { return GetAugmentedBody().GetOrientedSize(); }

  void Dump(ZavHoxOutput& output) const override;
  // For developers. Writes the dump to a file in the temporary folder, and answers its path; empty when that failed.
  std::string WriteTraceFile(const std::string& suffix = "") const;
  // Marks the borders of all sides, and the faces of bands: blue where the neighbours of a side are clear, else green.
  void ShowSidesAndElements() const;
  void Exchange(ZavOperatorRecord& record);  // reads into a new context
  static void Exchange(ZavOperatorRecord& record, std::shared_ptr<ZavfynSweepableElementContext>& context);  // or none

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
