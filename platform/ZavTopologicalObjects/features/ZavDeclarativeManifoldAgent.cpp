/*
 * Holds the life cycle of agents and the search for what cells of the inputs became in the output,
 * which goes through their persistent identities.
 */
#include "ZavDeclarativeManifoldAgent.h"

#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellInfra.h"

// Defined here because destroying the owned follower needs its complete type, which the header
// only declares.
ZavDeclarativeManifoldAgent::ZavDeclarativeManifoldAgent() = default;
ZavDeclarativeManifoldAgent::ZavDeclarativeManifoldAgent(const ZavDeclarativeManifoldAgent& other)
    : ZavHoxVirtual(other), _Context(other._Context) {}
ZavDeclarativeManifoldAgent::~ZavDeclarativeManifoldAgent() = default;

void ZavDeclarativeManifoldAgent::SetCellFollower(std::unique_ptr<ZavPersistentCellCellFollower> follower) {
  _Follower = std::move(follower);
}

void ZavPersistentCellCellFollower::GetCellsRepresentationsInOutputBodyWithTypes(const ZavListPtrZavCell& cells,
                                                                                 ZavListPtrZavCell& images,
                                                                                 std::vector<int>& types) const {
  for (ZavPersistentBody* input : _Inputs) {
    ZavListPtrZavPersistentCell identities;
    _Infra->GetListOfPersistentCellsInContainer(cells, input, identities);
    for (const ZavPersistentCell* identity : identities) {
      ZavListPtrZavCell found;
      std::vector<int> foundTypes;
      _Infra->GetAllChildrenWithTypes(identity, input, _Output, found, foundTypes);
      // Lists count from 1, vectors from 0. A type is added only with a new image, so both stay in
      // step if they were on entry; a cell found twice keeps its first type.
      for (int i = 1; i <= found.Size(); ++i)
        if (images.AppendIfAbsent(found[i])) types.push_back(foundTypes[i - 1]);
    }
  }
}
