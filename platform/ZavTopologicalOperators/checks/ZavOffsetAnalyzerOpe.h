#pragma once
#include <unordered_map>

#include "ZavBody.h"

// Tells whether a solid is a sheet, flat or folded: two skins that run smoothly at one distance from each other, and
// narrow faces between their borders.
//
//   ZavOffsetAnalyzerOpe sheet(body, face);
//   if (sheet.Run() == 0) sheet.GetFacesOnOtherSide(face, behind);
class ZavOffsetAnalyzerOpe {
 public:
  // The face says which skin is the first one. Null for the largest flat face.
  ZavOffsetAnalyzerOpe(const ZavBody& body, ZavFace* referenceFace) : _Body(body), _Reference(referenceFace) {}
  int Run();  // 0 for a sheet

  double GetThickness() const { return _Thickness; }
  const ZavListPtrZavFace& GetFirstSkin() const { return _Skin; }
  void GetFacesOnOtherSide(const ZavFace* face, ZavListPtrZavFace& faces) const;  // appends; of the first skin only

 private:
  bool GrowSkins();

  const ZavBody& _Body;
  ZavFace* _Reference;
  double _Thickness = 0;
  ZavListPtrZavFace _Skin;
  std::unordered_map<const ZavFace*, ZavListPtrZavFace> _Behind;
};
