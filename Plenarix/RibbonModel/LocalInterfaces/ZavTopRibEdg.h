#pragma once
#include <optional>

#include "ZavMathLine.h"
#include "ZavRibObj.h"
#include "ZavSurface.h"
#include "ZavTopSharpness.h"

class ZavEdge;
class ZavFace;

// An edge of the body: its two ends and faces in the model, how these meet, and the labels that a ribbon gives it.
class ZavTopRibEdg : public ZavRibObj {
 public:
  // The edge as a curve on one of its faces.
  struct PCurve {
    const ZavEdge* edge;
    const ZavFace* face;
    bool Eval(double curveParameter, ZavSurParam& at) const;
    int GetIsoDirection() const;  // 1 or 2 when one surface parameter stays the same, else 0
  };

  ZavTopRibEdg(ZavRibContainer* container, ZavEdge* edge);
  ZavTopRibEdg* CastToEdg() override { return this; }
  ZavEdge* GetCell() const { return _Cell; }

  // --- Neighbours. It is complete once both ends and all its faces are known ------------------------------------
  ZavTopRibVtx* GetStVertex() const;
  ZavTopRibVtx* GetEnVertex() const;
  bool HasStVertex() const { return _StVertex != nullptr; }
  bool HasEnVertex() const { return _EnVertex != nullptr; }
  void SetStVertex(ZavTopRibVtx* vertex);
  void SetEnVertex(ZavTopRibVtx* vertex);
  void SetFaces(ZavTopRibFac* face1, ZavTopRibFac* face2);  // nothing once they are known
  void BuildVertices();
  void BuildFaces();
  bool IsComplete() const { return _Complete; }
  int GetNbFaces() const { return _Face2 ? 2 : 1; }
  ZavTopRibFac* GetFace(int i) const;  // 1 or 2
  bool HasFace(const ZavTopRibFac* face) const;
  ZavTopRibFac* GetOtherFace(const ZavTopRibFac* face) const;  // null on a free border
  ZavTopRibVtx* GetOtherVertex(const ZavTopRibVtx* vertex) const;
  // Null when they do not meet; two edges with the same ends throw.
  ZavTopRibVtx* GetCommonVertex(const ZavTopRibEdg* other) const;

  // --- How its faces meet ---------------------------------------------------------------------------------------
  bool IsFreeBorder() const;
  bool HasSharpnessKind2() const;  // smooth, or a free border
  bool IsConvex() const;
  bool IsConcave() const;
  bool HasNoConvexity() const;  // sharp, but neither convex nor concave all along
  // Radians in the middle of the edge: 0 where the faces continue each other, negative when concave.
  double GetFacesAngle() const;
  double GetFacesAngleAt(double share) const;  // from 0 to 1 along its curve

  // --- Geometry -------------------------------------------------------------------------------------------------
  // Unit tangents that point away from the edge.
  ZavMathVector GetStTangent() const;
  ZavMathVector GetEnTangent() const;
  ZavMathVector GetTangent(const ZavTopRibVtx* vertex) const;
  PCurve GetPCurve(int face) const;  // on face 1 or 2
  double GetLength() const;
  // How the edge runs along a line, and from where to where: 0 around it; 1 up, -1 down; 3 and -3 up and down, turning
  // away from the line; other numbers count the changes of direction, negative when it goes down first. One line only
  // for each edge.
  int GetAxialBehaviour(const ZavMathLine* line, double& low, double& high, const double* tolerance = nullptr);

  // --- Labels, one for each face --------------------------------------------------------------------------------
  int GetFaceLabel(const ZavTopRibFac* face) const;
  void SetFaceLabel(const ZavTopRibFac* face, int label);
  bool IsFaceLabelOne(const ZavTopRibFac* face) const;  // inside a ribbon; the edge must have a label

  virtual void Dump();
  void PrintShort() const;

 private:
  void UpdateComplete();
  bool AreFacesKnown() const;
  const ZavTopSharpness& GetSharpness() const;
  ZavMathVector TangentAwayFrom(const ZavTopRibVtx* vertex, double sign) const;
  int AnalyseAlong(const ZavMathLine& line, double tolerance);
  int FaceIndex(const ZavTopRibFac* face) const;

  ZavEdge* _Cell;
  ZavTopRibVtx *_StVertex = nullptr, *_EnVertex = nullptr;
  ZavTopRibFac *_Face1 = nullptr, *_Face2 = nullptr;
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
