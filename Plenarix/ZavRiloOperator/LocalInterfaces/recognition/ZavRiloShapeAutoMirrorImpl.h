/*
 * Looks for planes of symmetry of plain or persistent bodies, with a list of faces as further
 * input. The search goes by votes and has its candidates in a list that outlasts the run. Callers
 * can read all candidates or ask for the planes of symmetry.
 */
#pragma once
#include "ZavMathPlane.h"
#include "ZavRiloShapeExtTopOperator.h"

class ZavOperatorRecord;

class ZavRiloShapeAutoMirrorImpl : public ZavRiloShapeExtTopOperator {
 public:
  ZavRiloShapeAutoMirrorImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration, const ZavListPtrZavFace& faces);
  ZavRiloShapeAutoMirrorImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                             ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                             const ZavListPtrZavFace& faces);

  struct Inputs {
    static constexpr short Newest = 3;
    ZavListPtrZavFace faces;
    void Exchange(ZavOperatorRecord& record);
  };

  int RunPersistentOperator() override;
  // Refers to the operator's own list: copy it to keep it longer than the operator.
  const std::vector<ZavMathPlane>& GetCandidates() const { return _Candidates; }  // all of them, in a fixed order
  std::vector<ZavMathPlane> GetPlaneOfSymmetryList() const;
  int nbVotedFor = 0, mostVotes = 0;  // of the last election

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  std::vector<ZavMathPlane> FindByVotes();
  // Election appears in no parameter, so a call must name it, while the other three types are
  // deduced from the arguments.
  template <class Election, class Elements, class Image, class Between>
  std::vector<ZavMathPlane> Elect(const Elements& elements, const Image& image, const Between& between);
  std::vector<ZavMathPlane> _Candidates;
};
