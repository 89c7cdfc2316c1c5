#pragma once
#include <memory>
#include <vector>

#include "ZavBldFeatSpecFilletCst.h"
#include "ZavBldFeatSpecHoleBasic.h"
#include "ZavPstFeatSpecFilletCst.h"

class ZavGeoFactory;
class ZavPersistentCellInfra;
class ZavSoftwareConfiguration;

// Owns what one refeaturing finds. Builders read features from a recognised body and last until the next recognition;
// specifications follow their feature from body to body and last as long as the container.
class ZavTopRftContainer : public ZavHoxVirtual {
 public:
  ZavTopRftContainer(ZavPersistentCellInfra& infra, ZavPersistentBody* root);

  ZavPersistentCellInfra& GetPersistentCellInfra() const { return _Infra; }
  ZavPersistentBody* GetRootPersistentBody() const { return _Root; }
  ZavGeoFactory* GetFactory() const;
  ZavSoftwareConfiguration* GetConfiguration() const;
  double GetResolution() const;

  using FilletBuilders = std::vector<std::unique_ptr<ZavBldFeatSpecFilletCst>>;
  ZavBldFeatSpecFilletCst& CreateFilletBuilder();
  const FilletBuilders& GetFilletBuilders() const { return _FilletBuilders; }
  using HoleBuilders = std::vector<std::unique_ptr<ZavBldFeatSpecHoleBasic>>;
  ZavBldFeatSpecHoleBasic& CreateHoleBuilder();
  const HoleBuilders& GetHoleBuilders() const { return _HoleBuilders; }
  void ClearBuilders();

  ZavPstFeatSpecFilletCst& CreatePersistentFilletSpec();
  void CreatePersistentHoleSpec(const ZavRftHole& hole);
  int GetNbPersistentSpecs() const { return static_cast<int>(_Specs.size()); }
  ZavPstFeatSpec& GetPersistentSpec(int index) const;  // from 1; another one throws "TopOpIntBadTopology"
  // Puts a fillet specification whose ribbons do not hang together aside, and one for each set in its place.
  void SplitFilletSpec(ZavPstFeatSpecFilletCst& spec);

 private:
  ZavPersistentCellInfra& _Infra;
  ZavPersistentBody* _Root;
  FilletBuilders _FilletBuilders;
  HoleBuilders _HoleBuilders;
  std::vector<std::unique_ptr<ZavPstFeatSpec>> _Specs;
};
