#pragma once
#include "ZavPersistentCell.h"

class ZavfynLiveContext;
class ZavMathPlane;
class ZavRiloMirrorUtilities;

// Puts new skins into a body, in the place of the faces that they were made for: these take the surface of their skin
// where that is possible; else body and skin are trimmed and joined.
//
//   SkinSewing sewing(bared, context);
//   ZavPersistentBody* result = sewing.Run(skins, edited);  // null when they do not fit
class SkinSewing {
 public:
  using Skins = ZavListPtrZavPersistentBody;
  using Faces = ZavListPtrZavPersistentFace;

  SkinSewing(ZavPersistentBody* body, ZavfynLiveContext& context) : _Body(body), _Context(context) {}
  // Skins take the place of whole faces, instead of bending these. Default: off.
  void SetForceReplaceFace(bool force) { _ForceReplaceFace = force; }

  // `edited` are the faces that a single skin replaces; several know theirs by themselves.
  ZavPersistentBody* Run(const Skins& skins, const Faces& edited);
  ZavPersistentBody* RunFlexTrimSew(ZavPersistentBody* skin, const Faces& toReplace);

  // Completes skins that were made for an edit's input with their images beyond its planes of symmetry. Answers the
  // faces of the input that these replace.
  static ZavListPtrZavFace AppendMirrorImages(Skins& skins, ZavfynLiveContext& context);

 private:
  ZavPersistentBody* RunFlexible(ZavPersistentBody* skin, const ZavListPtrZavFace& faces);
  ZavPersistentBody* RunTrimSew(ZavPersistentBody* skin, const ZavListPtrZavFace& faces);
  ZavPersistentBody* RunMultiFlexTrimSew(const Skins& skins);
  ZavPersistentBody* RunFaceReplaceSurface(const Skins& skins);
  ZavPersistentBody* RunReplaceFaces(const Skins& skins);
  ZavPersistentBody* ReplaceWholeSkin(ZavPersistentBody* skin);
  ZavBody* ProjOnSurfaceFace(ZavBody* wires, ZavBody* support);
  ZavBody* RunSplitBody(ZavBody* skin, ZavBody* cutter, ZavHoxJournalList& journal);

  ZavPersistentBody* _Body;
  ZavfynLiveContext& _Context;
  bool _ForceReplaceFace = false;
};
