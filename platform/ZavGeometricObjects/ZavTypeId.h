#pragma once
// Type identifiers of geometric objects. The last hexadecimal digit counts the levels of the hierarchy, the digits
// before it name the path: a face (0x8012005) is a cell (0x8010004), a fillet bone (0x1613106) is a declarative
// manifold.
enum ZavTypeId : int {
  ZavTypeId_Any = 0x0000001,
  ZavTypeId_Curve = 0x3000002,
  ZavTypeId_EdgeCurve = 0x3430004,
  ZavTypeId_PCurve = 0x3700003,
  ZavTypeId_PLine = 0x3740004,
  ZavTypeId_Point = 0x4200003,
  ZavTypeId_Surface = 0x6000002,
  ZavTypeId_DraftSurface = 0x6040004,
  ZavTypeId_ElementarySurface = 0x6050004,
  ZavTypeId_Cylinder = 0x6051005,
  ZavTypeId_Sphere = 0x6052005,
  ZavTypeId_Cone = 0x6053005,
  ZavTypeId_Torus = 0x6054005,
  ZavTypeId_FilletSurface = 0x6060004,
  ZavTypeId_NurbsSurface = 0x6070004,
  ZavTypeId_WrappingSurface = 0x6080004,
  ZavTypeId_Plane = 0x6090004,
  ZavTypeId_DeformableSurface = 0x60c0004,
  ZavTypeId_ReferenceSurface = 0x60e0004,
  ZavTypeId_ExtrusionSurface = 0x6180004,
  ZavTypeId_RevolutionSurface = 0x6190004,
  ZavTypeId_Cell = 0x8010004,
  ZavTypeId_Vertex = 0x8010005,
  ZavTypeId_Edge = 0x8011005,
  ZavTypeId_Face = 0x8012005,
  ZavTypeId_Volume = 0x8013005,
  ZavTypeId_Domain = 0x8100003,
  ZavTypeId_VertexDomain = 0x8103005,
  ZavTypeId_Loop = 0x8112005,
  ZavTypeId_Wire = 0x8113005,
  ZavTypeId_Shell = 0x8123005,
  ZavTypeId_Lump = 0x8133005,
  ZavTypeId_Body = 0x8200003,
  ZavTypeId_Manifold = 0x1000002,
  ZavTypeId_CellManifold = 0x1100003,
  ZavTypeId_DeclarativeManifold = 0x1610004,
  ZavTypeId_CanonicManifold = 0x1612005,
  ZavTypeId_PlaneManifold = 0x1612206,
  ZavTypeId_AxialManifold = 0x1612306,
  ZavTypeId_SphereManifold = 0x1612406,
  ZavTypeId_ContextualManifold = 0x1613005,
  ZavTypeId_BoneFillet = 0x1613106,
  ZavTypeId_JointFillet = 0x1613206,
  ZavTypeId_BoneChamfer = 0x1613306,
  ZavTypeId_DraftManifold = 0x1613406,
  ZavTypeId_ButtonManifold = 0x1613506,
  ZavTypeId_CellManifoldGroup = 0x1620004,
};

constexpr bool ZavIsATypeOf(int type, int ancestor) {
  const int levels = ancestor & 0xf;
  if ((type & 0xf) < levels) return false;
  const int shift = 4 * (8 - levels);  // seven digits, of which levels - 1 name the path
  return (type >> shift) == (ancestor >> shift);
}
