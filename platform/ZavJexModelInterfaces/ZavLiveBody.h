#pragma once
#include <memory>
#include <string>
#include <unordered_map>

#include "HRESULT.h"
#include "ZavManifold.h"

class ZavBody;
class ZavCellManifoldGroup;
class ZavCellManifoldGroupLayer;
class ZavHoxJournalList;
class ZavMathStream;
class ZavMathTransformation;
class ZavSoftwareConfiguration;

using ZavListPtrZavCellManifoldGroup = ZavListPtr<ZavCellManifoldGroup>;

// The declarative representation of one body: its cells gathered into cell manifolds, their meaning as declarative
// manifolds, and groups of both for patterns, offsets and stamps. Owned by the body. Every face lies in exactly one
// cell manifold; edges and vertices get one when somebody refers to them.
class ZavLiveBody {
 public:
  explicit ZavLiveBody(ZavBody* body);
  ~ZavLiveBody();

  static ZavLiveBody* GetLiveBody(const ZavBody* body);  // null when the body carries none
  ZavBody* GetBody() const { return _Body; }

  ZavCellManifold* GetCellManifold(const ZavCell* cell) const;                           // null when the cell has none
  ZavCellManifold* RequireCellManifold(ZavCell* cell);                                   // made when missing
  void GetCellManifolds(int dimension, ZavListPtrZavCellManifold& cellManifolds) const;  // -1 all
  void GetCellManifolds(const ZavListPtrZavCell& cells, ZavListPtrZavCellManifold& cellManifolds) const;
  // Neighbours over an edge, without the given ones.
  void GetCellManifoldsNeighbourhood(const ZavListPtrZavCellManifold& of, ZavListPtrZavCellManifold& neighbours) const;

  void GetDeclarativeManifolds(ZavListPtrZavDeclarativeManifold& manifolds) const;
  ZavDeclarativeManifold* GetDeclarativeManifold(const ZavCell* cell) const;
  bool Contains(const ZavManifold* manifold) const;

  void GetCellManifoldGroups(ZavListPtrZavCellManifoldGroup& groups) const;
  void GetCellManifoldGroups(const ZavCellManifoldGroupLayer* layer, const ZavCellManifold* holding,
                             ZavListPtrZavCellManifoldGroup& groups) const;

  int GetIndustry() const { return _Industry; }
  void SetIndustry(int industry) { _Industry = industry; }
  // With what options the features were recognised; null when nobody said.
  struct Options {
    int application, originModeler, industry;
  };
  const Options* GetDRepOptions() const { return _Options ? &*_Options : nullptr; }
  void SetDRepOptions(const std::optional<Options>& options) { _Options = options; }

  // Names of features, and of single values of theirs; see ZavJexDRepLabelUtilities.
  struct Label {
    std::string name;
    ZavManifold* manifold;
    std::vector<int> parameterKeys;  // empty: the feature as a whole
  };
  const std::vector<Label>& GetLabels() const { return _Labels; }
  std::vector<Label>& GetLabels() { return _Labels; }

  // An independent copy of the body with its features, in any factory. The journal receives what became of the cell
  // manifolds.
  HRESULT Duplicate(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody*& copy,
                    ZavHoxJournalList* manifoldJournal = nullptr) const;

  // The representations of some bodies in a record of their factory. Damage throws.
  static void Write(const ZavListPtr<ZavBody>& bodies, ZavMathStream& stream);
  static void Read(const ZavListPtr<ZavBody>& bodies, ZavMathStream& stream);

  // Building. Manifolds may be shared with the representation of another body.
  void AddCellManifold(std::shared_ptr<ZavCellManifold> manifold);
  void AddDeclarativeManifold(std::shared_ptr<ZavDeclarativeManifold> manifold);
  void AddGroup(std::shared_ptr<ZavCellManifoldGroup> group);
  void RemoveDeclarativeManifold(ZavDeclarativeManifold* manifold);  // its cell manifolds stay, without meaning
  void RemoveGroup(ZavCellManifoldGroup* group);

 private:
  friend class ZavCellManifoldsManager;
  ZavBody* _Body;
  std::vector<std::shared_ptr<ZavCellManifold>> _CellManifolds;
  std::vector<std::shared_ptr<ZavDeclarativeManifold>> _DeclarativeManifolds;
  std::vector<std::shared_ptr<ZavCellManifoldGroup>> _Groups, _RemovedGroups;  // journals still name the removed ones
  std::unordered_map<const ZavCell*, ZavCellManifold*> _ManifoldOfCell;
  int _Industry = 0;
  std::optional<Options> _Options;
  std::vector<Label> _Labels;
};
