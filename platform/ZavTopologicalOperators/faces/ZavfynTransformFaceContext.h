#pragma once
#include <optional>
#include <vector>

#include "ZavCurve.h"
#include "ZavMathTransformation.h"
#include "ZavfynContext.h"
#include "ZavfynRevolPrismData.h"

class ZavfynTransformFaceResultDomain;
class ZavRiloShapeRunOptions;

// Faces that change together. Kinds: 1 replaced by a skin, 2 moved, 3 given a surface, 4 given a surface and moved.
class ZavfynTransformFaceInputFaceList : public ZavfynAlgoElt {
 public:
  enum Kind { Skin = 1, Transformation = 2, Surface = 3, SurfaceAndTransformation = 4 };
  using ZavfynAlgoElt::ZavfynAlgoElt;

  Kind kind = Transformation;
  ZavListPtrZavFace faces;
  ZavListPtrZavFace given;  // before others joined them
  ZavMathTransformation transformation;
  ZavfynRevolPrismData revolPrism;
  ZavPersistentBody* upToBody = nullptr;
  ZavBody* skin = nullptr;
  ZavListPtrZavFace skinFaces;                 // the part of the skin that counts; none: all of it
  std::unique_ptr<ZavHoxJournalList> journal;  // from the input to the skin: each face takes the surface of its image
  ZavSurface* surface = nullptr;
  ZavSurLimits limits;
  short orientation = 1;
  std::vector<int> additionalData;  // the caller's own; dumps show it with the cells
  // A list that does what another one does, somewhere else; null for a list of its own.
  const ZavfynTransformFaceInputFaceList* repeats = nullptr;
  ZavMathTransformation place;  // from there to here

  bool HasSameList(const ZavListPtrZavFace& other) const { return given.IsSameSet(other); }
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
};

// Edges or vertices that move, or get a curve or a point.
class ZavfynTransformFaceInputCellList : public ZavfynAlgoElt {
 public:
  using ZavfynAlgoElt::ZavfynAlgoElt;
  enum Kind { Transformation = 1, Result = 2 };

  Kind kind = Transformation;
  ZavListPtrZavCell cells;
  ZavMathTransformation transformation;
  ZavfynRevolPrismData revolPrism;
  ZavPersistentBody* upToBody = nullptr;  // of edges
  ZavCurve* curve = nullptr;  // of edges, with the piece that they get; against it when the orientation is negative
  ZavCrvLimits limits;
  short orientation = 1;
  std::optional<ZavMathPoint> point;  // of a vertex
  std::vector<int> additionalData;    // the caller's own; dumps show it with the cells

  bool LeavesWall() const { return revolPrism.IsOn() || upToBody; }  // between the old place and the new one
  void DumpObj(ZavHoxOutput& output, short level = 0, short mode = 0) const override;
};

// The inputs of a transformation of faces. Of two inputs for one cell the last one counts.
class ZavfynTransformFaceContext : public ZavfynPersistentContext {
 public:
  ZavfynTransformFaceContext(ZavBody& body, ZavPersistentExtTopOperator* op);
  explicit ZavfynTransformFaceContext(ZavPersistentExtTopOperator& op);  // which gets its bodies later
  ZavfynTransformFaceContext* CastToTransformFaceContext() override { return this; }

  ZavfynTransformFaceInputFaceList& RecordFaces(const ZavListPtrZavFace& faces,
                                                ZavfynTransformFaceInputFaceList::Kind kind);
  ZavfynTransformFaceInputCellList& RecordCells(const ZavListPtrZavCell& cells, int dimension);  // 1 edges, 0 vertices
  bool RecordAdditionalData(const ZavListPtrZavCell& cells, const std::vector<int>& data);  // false for unknown cells
  using FaceLists = ZavfynInputs<ZavfynTransformFaceInputFaceList>;
  using CellLists = ZavfynInputs<ZavfynTransformFaceInputCellList>;
  FaceLists GetFaceLists() const { return FaceLists(GetAdmin(0)); }
  CellLists GetEdgeLists() const { return CellLists(GetAdmin(1)); }
  CellLists GetVertexLists() const { return CellLists(GetAdmin(2)); }
  ZavfynChainMaster* GetResultDomains() const { return GetAdmin(3); }
  // For a list of faces, with its number from 1. The context's.
  virtual ZavfynTransformFaceResultDomain& CreateOneTranformFaceResultDomain(ZavfynTransformFaceInputFaceList* input,
                                                                             int number);
  void GetAllInputFacesList(ZavListPtrZavFace& faces) const;
  // Each list with the faces that its move leaves on their own surface, where they continue a moved one.
  void ExtendInputFaceListToInvariant(const ZavBody* body);
  // Each list with the fillets and chamfers around its faces, which belong to the form that is repeated.
  void ExtendInputFaceListToRibbons(const ZavLiveBody* live);
  void RepeatFaces(const ZavListPtrZavFace& faces, const ZavfynTransformFaceInputFaceList& like,
                   const ZavMathTransformation& place);
  void UpdateRepeatedFaces();  // to the newest values of the lists that they repeat
  bool HasRevolPrism() const;
  bool HasScaling() const;

  enum PasteType : int { Automatic = 0, Depression = 1, Protrusion = 2, FullDomain = 3 };

  // --- Options, with their defaults -----------------------------------------------------------------------------
  struct SharedOptions {  // the same for every domain of a body
    ZavMathTransformation faceTransformation;
    bool duplicateMode = false;  // the moved faces are copied
    int nbInstances = 0;
    bool drepPattern = false;                // the copies become a pattern
    bool pasteMode = false;                  // the domain is put onto the fixed body
    ZavPersistentBody* fixedBody = nullptr;  // none: the moved domain is all there is
    int pasteType = PasteType::Automatic;    // any other value is one as well
    bool tryToCloseForPasteMode = true;
    bool cloningMode = false;  // the moved faces are copied, the input is kept
  };
  struct Options : SharedOptions {
    std::vector<ZavMathTransformation> instanceTransformations;  // one paste for each, with its number in the pattern
    std::vector<int> instanceNumbers;
    bool isoTopologicalBuildOnly = false;     // the result must be arranged as the input is
    bool onlyOrderly = false;                 // faces that would run through each other are not sorted out
    bool bevelsFollow = false;                // chamfers beside the faces keep their widths, or the edit fails
    bool powerClosedMode = false;             // a skin that is edited becomes a volume
    bool patternPowerClosedMode = false;      // also one whose faces are copied
    bool trustMatterSideMode = false;         // the normals of new skins point out of the material
    bool intersectionSolving = false;         // a body beside another one is cut by it, and cuts it
    bool alwaysWallForSmoothContact = false;  // smooth neighbours stay where they are, with a wall up to the moved face
    bool needLaydownInitMode = false;         // new skins are made long enough first
    bool fromNonManifoldLump = false;         // told by dumps; whoever puts the parts together again minds their walls
    bool hasToReplicate = false;
    bool facesInPattern = false, noDRepPattern = false;
    bool copiesArePattern = false;                               // after a run: the copies were declared as one
    ZavPersistentBody* bodyToExtrapolateForReference = nullptr;  // made as long as the edited body
    ZavListPtrZavPersistentCell cellsToKeep;                     // without them the edit fails
    ZavRiloShapeRunOptions* runOptions = nullptr;

    bool CopyFaces() const { return (duplicateMode || cloningMode) && !pasteMode; }
  } options;

  // The body after the removal of features, and the one before; the inputs' faces belong to the latter.
  void SetInputWorkPersistentBody(ZavPersistentBody* body) { _WorkBody = body; }
  ZavPersistentBody* GetInputWorkPersistentBody() const { return _WorkBody; }
  void SetInputPersistentBodyWithRibbons(ZavPersistentBody* body) { _BodyWithRibbons = body; }
  ZavPersistentBody* GetInputPersistentBodyWithRibbons() const { return _BodyWithRibbons; }

  // Skins that the last run made longer.
  ZavListPtrZavPersistentBody extrapolatedBodies;

  void Dump(ZavHoxOutput& output) const override;

 private:
  void AttachChains();
  ZavPersistentBody* _WorkBody = nullptr;
  ZavPersistentBody* _BodyWithRibbons = nullptr;
};
