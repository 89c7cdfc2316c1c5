#pragma once
#include <memory>
#include <vector>

#include "ZavListPtrTypes.h"
#include "ZavOperatorRecord.h"
#include "ZavWumBaseServices.h"

class ZavRiloShapeExtTopOperator;
class ZavRiloShapeModifyFaceImpl;
class ZavRiloShapeModifyFaceOperator;
class ZavRiloShapeOperator;

// What every live operator records after inputs of its own. An operator's inputs hold it as their last member:
//
//   struct SplitInputs {
//     ...
//     ZavRiloShapeModifyFaceInputs others;
//     void Exchange(ZavOperatorRecord& record) { ...; others.Exchange(record); }
//   };
//   // written: SplitInputs{..., ZavRiloShapeModifyFaceInputs(*this)};  after loading: inputs.others.GiveTo(*front);
class ZavRiloShapeInputs {
 public:
  ZavRiloShapeInputs() = default;  // to read
  explicit ZavRiloShapeInputs(const ZavRiloShapeExtTopOperator& op);
  void Exchange(ZavOperatorRecord& record);
  void GiveTo(ZavRiloShapeOperator& op);

 protected:
  void ExchangeServices(ZavOperatorRecord& record);
  bool _DirectEditing = false;

 private:
  const ZavWumBaseServices* _Services = nullptr;  // to write
  std::unique_ptr<ZavWumBaseServices> _Read;
};

// The same for operators that edit whole bodies.
class ZavRiloShapeModifyFaceInputs : public ZavRiloShapeInputs {
 public:
  ZavRiloShapeModifyFaceInputs() = default;
  explicit ZavRiloShapeModifyFaceInputs(const ZavRiloShapeModifyFaceImpl& op);
  void Exchange(ZavOperatorRecord& record);
  void GiveTo(ZavRiloShapeModifyFaceOperator& op);

 private:
  bool _HasSession = false;
  ZavListPtrZavBody _Session, _Others;
  std::vector<ZavListPtrZavCell> _Cells;  // selected on each of the others
};
