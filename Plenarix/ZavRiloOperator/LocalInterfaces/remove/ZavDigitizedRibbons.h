/*
 * Value objects that answer the feature interfaces for a fillet, a chamfer and a draft. Each
 * constructor copies its arguments into members, and the getters hand these back or give a fixed
 * answer; nothing is computed or checked on the way. A reader holding the base interface finds out
 * the kind through GetType or the matching GetAs method, then reads the details through out
 * parameters.
 */
#pragma once
#include "ZavIPJexFeature.h"
#include "ZavManifold.h"

// Fillets, chamfers and drafts that were located on a body. Plain values.

class ZavDigitizationFillet : public ZavIPJexDigitizationFillet {
 public:
  ZavDigitizationFillet(const ZavListPtrZavEdge& edges, const ZavBoneFillet::Definition& definition)
      : _Edges(edges), _Definition(definition) {}
  int GetType() const override { return Fillet; }
  ZavIPJexDigitizationFillet* GetAsDigitizationFillet() override { return this; }
  // The comma operator makes the assignment first and then yields S_OK, so the out parameter is
  // set and the call reports success whatever the feature is. The other one-line getters with an
  // out parameter work the same way.
  HRESULT IsSolid(bool& solid) const override { return solid = true, S_OK; }
  HRESULT GetEdges(ZavListPtrZavEdge& edges) const override { return edges = _Edges, S_OK; }
  double GetRadius() const override { return _Definition.radius; }
  // The three codes are, in order, the kind, the radius type and the section type of the
  // definition. All are plain ints, so swapping two of them would still compile.
  int GetFilletCode1() const override { return _Definition.kind; }
  int GetFilletCode2() const override { return _Definition.radiusType; }
  int GetFilletCode3() const override { return _Definition.sectionType; }
  double GetFilletParameter() const override { return _Definition.sectionParameter; }

 private:
  ZavListPtrZavEdge _Edges;
  ZavBoneFillet::Definition _Definition;
};

class ZavDigitizationChamfer : public ZavIPJexDigitizationChamfer {
 public:
  ZavDigitizationChamfer(const ZavListPtrZavEdge& edges, double first, double second, int type,
                         const ZavListPtrZavFace& firstSupports, const ZavListPtrZavFace& secondSupports)
      : _Edges(edges), _First(first), _Second(second), _Type(type), _Supports{firstSupports, secondSupports} {}
  int GetType() const override { return Chamfer; }
  ZavIPJexDigitizationChamfer* GetAsDigitizationChamfer() override { return this; }
  HRESULT IsSolid(bool& solid) const override { return solid = true, S_OK; }
  HRESULT GetEdges(ZavListPtrZavEdge& edges) const override { return edges = _Edges, S_OK; }
  HRESULT GetChamferValues(double& first, double& second) const override {
    // Assignments run from left to right before S_OK is returned: a chamfer made with 2 and 3 sets
    // first to 2 and second to 3. Were both arguments the same variable, it would end up as 3.
    return first = _First, second = _Second, S_OK;
  }
  int GetChamferType() const override { return _Type; }
  HRESULT GetSupportFaces(ZavListPtrZavFace& first, ZavListPtrZavFace& second) const override {
    return first = _Supports[0], second = _Supports[1], S_OK;
  }

 private:
  ZavListPtrZavEdge _Edges;
  double _First, _Second;
  int _Type;
  // Index 0 holds the first supports and index 1 the second, the order in which GetSupportFaces
  // returns them.
  ZavListPtrZavFace _Supports[2];
};

class ZavDigitizationDraft : public ZavIPJexDigitizationDraft {
 public:
  ZavDigitizationDraft(const ZavListPtrZavFace& faces, const ZavListPtrZavFace& neutral,
                       const ZavMathDirection& pulling, double angle)
      : _Faces(faces), _Neutral(neutral), _Pulling(pulling), _Angle(angle) {}
  int GetType() const override { return Draft; }
  ZavIPJexDigitizationDraft* GetAsDigitizationDraft() override { return this; }
  HRESULT IsSolid(bool& solid) const override { return solid = true, S_OK; }
  int GetDraftType() const override { return 0; }
  int GetDraftCode2() const override { return 0; }
  // Success is a bool here and in the next getter, not an HRESULT. S_OK is 0, so a check carried
  // over from the neighbouring getters without care would turn the outcome round.
  bool GetAngle(double& angle) const override { return angle = _Angle, true; }
  bool GetPullingDirection(ZavMathDirection& direction) const override { return direction = _Pulling, true; }
  HRESULT GetFacesToDraft(ZavListPtrZavFace& faces) const override { return faces = _Faces, S_OK; }
  HRESULT GetNeutralFaces(ZavListPtrZavFace& faces) const override { return faces = _Neutral, S_OK; }

 private:
  ZavListPtrZavFace _Faces, _Neutral;
  ZavMathDirection _Pulling;
  double _Angle;
};
