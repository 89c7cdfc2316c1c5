#pragma once
#include <optional>
#include <vector>

#include "ZavBodyOperator.h"

inline namespace kernel {
struct KernelResult;
}
class TopoDS_Face;
class TopoDS_Shape;

// Takes faces off a solid and closes the gap by extending the faces around it, smoothly where they are smooth.
class ZavTopRemoveFaceG1G2OpeBridge : public ZavBodyOperator {
 public:
  ZavTopRemoveFaceG1G2OpeBridge(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                const ZavListPtrZavFace& faces)
      : ZavBodyOperator(factory, data), _Body(body), _Faces(faces) {}

  // Leaves faces in place whose gap cannot be closed, instead of refusing the whole removal. Off unless set.
  void AllowPartialRemoval(bool partial = true) { _Partial = partial; }
  // A partial removal of what the neighbours close at once. Off unless set.
  void SetQuick(bool quick = true) { _Quick = quick; }
  // The faces come back later: until then the neighbours may run through others, as under the inner rounds of a thin
  // wall. Off unless set. Not together with a partial removal.
  void SetForNow(bool forNow = true) { _ForNow = forNow; }
  // Then a refusal need not tell all faces that cannot go: it comes sooner.
  void SetNamesAll(bool namesAll) { _NamesAll = namesAll; }
  // Steps between faces that continue each other up to this distance go as well: the smaller face moves onto the
  // surface of the larger one. 0 unless set: gaps are closed exactly.
  void SetLocalRegularization(double deviation) { _Deviation = deviation; }
  // Where the neighbours never meet, as those of a blind hole without its floor, they run on up to the next face. Off
  // unless set.
  void LetNeighboursRunOn() { _RunsOn = true; }
  // Also after a refusal: then the faces that it is about, or all of them when it cannot tell.
  void GetNotRemovedFaces(ZavListPtrZavFace& faces) const { faces.Append(_NotRemoved); }

 protected:
  ZavBody* Compute() override;

 private:
  KernelResult Remove(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                      std::vector<TopoDS_Face>& left) const;
  std::optional<KernelResult> RemoveFromSolids(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                               std::vector<TopoDS_Face>& left) const;
  std::optional<KernelResult> RemoveSpecialRounds(const TopoDS_Shape& body, std::vector<TopoDS_Face>& faces) const;
  KernelResult RemoveOthers(KernelResult removed, const std::vector<TopoDS_Face>& faces,
                            const std::vector<TopoDS_Face>& others, std::vector<TopoDS_Face>& left) const;
  std::optional<KernelResult> RemoveAtOwnWalls(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                                               std::vector<TopoDS_Face>& left, bool neighboursClose) const;
  KernelResult RemoveFromOne(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                             std::vector<TopoDS_Face>& left) const;

  ZavBody* _Body;
  ZavListPtrZavFace _Faces, _NotRemoved;
  bool _Partial = false, _ForNow = false, _NamesAll = true, _RunsOn = false, _Quick = false;
  double _Deviation = 0;
};

inline std::unique_ptr<ZavTopRemoveFaceG1G2OpeBridge> ZavCreateTopRemoveFaceG1G2OpeBridge(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces) {
  return ZavCreateBodyOperator<ZavTopRemoveFaceG1G2OpeBridge>(factory, data, body, faces);
}

// The same without options, for callers that know that the faces can go.
using ZavRemoveFacePlus = ZavTopRemoveFaceG1G2OpeBridge;
