#pragma once
#include <optional>

#include "ZavMathLine.h"
#include "ZavRfoObj.h"
#include "ZavSurface.h"
#include "ZavTopSharpness.h"

class ZavEdge;
class ZavFace;

// An edge of the body: its two ends and faces in the model, how these meet, and the labels that a ribbon gives it.
class ZavTopRfoEdg : public ZavRfoObj {
 public:
  // The edge as a curve on one of its faces.
  struct PCurve {
    const ZavEdge* edge;
    const ZavFace* face;
    bool Eval(double curveParameter, ZavSurParam& at) const;
    int GetIsoDirection() const;  // 1 or 2 when one surface parameter stays the same, else 0
  };

  ZavTopRfoEdg(ZavRfoContainer* container, ZavEdge* edge);
  ZavTopRfoEdg* CastToEdg() override { return this; }
  ZavEdge* GetCell() const { return _Cell; }

  // --- Neighbours. It is complete once both ends and all its faces are known ------------------------------------
  ZavTopRfoVtx* GetStVertex() const;
  ZavTopRfoVtx* GetEnVertex() const;
  bool HasStVertex() const { return _StVertex != nullptr; }
  bool HasEnVertex() const { return _EnVertex != nullptr; }
  void SetStVertex(ZavTopRfoVtx* vertex);
  void SetEnVertex(ZavTopRfoVtx* vertex);
  void SetFaces(ZavTopRfoFac* face1, ZavTopRfoFac* face2);  // nothing once they are known
  void BuildVertices();
  void BuildFaces();
  bool IsComplete() const { return _Complete; }
  int GetNbFaces() const { return _Face2 ? 2 : 1; }
  ZavTopRfoFac* GetFace(int i) const;  // 1 or 2
  bool HasFace(const ZavTopRfoFac* face) const;
  ZavTopRfoFac* GetOtherFace(const ZavTopRfoFac* face) const;  // null on a free border
  ZavTopRfoVtx* GetOtherVertex(const ZavTopRfoVtx* vertex) const;
  // Null when they do not meet; two edges with the same ends throw.
  ZavTopRfoVtx* GetCommonVertex(const ZavTopRfoEdg* other) const;

  // --- How its faces meet ---------------------------------------------------------------------------------------
  bool IsFreeBorder() const;
  bool HasSharpnessKind2() const;  // smooth, or a free border
  bool IsConvex() const;
  bool IsConcave() const;
  bool HasNoConvexity() const;  // sharp, but neither convex nor concave all along
  // Radians in the middle of the edge: 0 where the faces continue each other, negative when concave.
  double GetFacesAngle() const;

  // --- Geometry -------------------------------------------------------------------------------------------------
  // Unit tangents that point away from the edge.
  ZavMathVector GetStTangent() const;
  ZavMathVector GetEnTangent() const;
  ZavMathVector GetTangent(const ZavTopRfoVtx* vertex) const;
  PCurve GetPCurve(int face) const;  // on face 1 or 2
  double GetLength() const;
  // How the edge runs along a line, and from where to where: 0 around it; 1 up, -1 down; 3 and -3 up and down, turning
  // away from the line; other numbers count the changes of direction, negative when it goes down first. One line only
  // for each edge.
  int GetAxialBehaviour(const ZavMathLine* line, double& low, double& high, const double* tolerance = nullptr);

  // --- Labels, one for each face --------------------------------------------------------------------------------
  int GetFaceLabel(const ZavTopRfoFac* face) const;
  void SetFaceLabel(const ZavTopRfoFac* face, int label);
  bool IsFaceLabelOne(const ZavTopRfoFac* face) const;  // inside a ribbon; the edge must have a label

  virtual void Dump();
  void PrintShort() const;

 private:
  void UpdateComplete();
  bool AreFacesKnown() const;
  const ZavTopSharpness& GetSharpness() const;
  ZavMathVector TangentAwayFrom(const ZavTopRfoVtx* vertex, double sign) const;
  int AnalyseAlong(const ZavMathLine& line, double tolerance);
  int FaceIndex(const ZavTopRfoFac* face) const;

  ZavEdge* _Cell;
  ZavTopRfoVtx *_StVertex = nullptr, *_EnVertex = nullptr;
  ZavTopRfoFac *_Face1 = nullptr, *_Face2 = nullptr;
  int _Labels[2] = {0, 0};
  bool _Complete = false;
  mutable std::optional<bool> _IsFreeBorder;
  mutable std::optional<ZavTopSharpness> _Sharpness;
  mutable std::optional<double> _FacesAngle;
  mutable std::optional<ZavMathVector> _StTangent, _EnTangent;
  const ZavMathLine* _AxisLine = nullptr;
  int _AxialCode = 0;
  double _AxialLow = 0, _AxialHigh = 0;
  int _DumpLevel = 0;
};
