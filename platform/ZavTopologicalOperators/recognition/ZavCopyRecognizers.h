#pragma once
#include "ZavCellManifoldsManager.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavTopOpIntError.h"

class ZavIPJexTrimByThick;

// Faces that are described as they are: what others found on them is taken back.
class ZavBRepCopyAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  explicit ZavBRepCopyAdvancedRecognizer(const ZavListPtrZavFace& faces) : _Faces(faces) {}
  HRESULT CreateImageManifolds() override {
    ZavLiveBody& live = *GetManager()->GetOutputLiveBody();
    for (const ZavFace* face : _Faces)
      if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face)) live.RemoveDeclarativeManifold(feature);
    return S_OK;
  }
  int GetPriority() const override { return 16; }  // after all that give faces a meaning
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 private:
  ZavListPtrZavFace _Faces;
};

// Can be made and handed on. Nothing says yet where a trim would split groups, so a run is refused.
class ZavCellManifoldGroupSplitter : public ZavDeclarativeManifoldAgent {
 public:
  explicit ZavCellManifoldGroupSplitter(ZavIPJexTrimByThick* trim) : _Trim(trim) {}
  ZavIPJexTrimByThick* GetTrimByThick() const { return _Trim; }
  HRESULT CreateImageManifolds() override {
    throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
  }
  int GetPriority() const override { return 16; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }

 private:
  ZavIPJexTrimByThick* _Trim;
};
