#pragma once
#include <memory>
#include <vector>

#include "ZavListPtrTypes.h"
#include "ZavOperatorInputs.h"
#include "ZavWumBaseServices.h"

class ZavRiloShapeExtTopOperator;
class ZavRiloShapeModifyFaceImpl;
class ZavRiloShapeModifyFaceOperator;
class ZavRiloShapeOperator;

// What callers may tell every live operator, beside inputs of its own. An operator's inputs hold it as their last
// member:
//
//   struct SplitInputs {
//     ...
//     ZavRiloShapeModifyFaceInputs others;
//     void Exchange(ZavOperatorRecord& record) { ...; others.Exchange(record); }
//   };
//   // written: SplitInputs{..., ZavRiloShapeModifyFaceInputs(*this)};  after loading: inputs.others.GiveTo(*front);
//
// Some records have no place for it: see ZavWriteLiveInputs.
class ZavRiloShapeInputs {
 public:
  ZavRiloShapeInputs() = default;  // to read
  explicit ZavRiloShapeInputs(const ZavRiloShapeExtTopOperator& op);
  void Exchange(ZavOperatorRecord& record);
  void ExchangeAsOptions(ZavOperatorRecord& record);  // all of it behind the other fields, where it is used
  void GiveTo(ZavRiloShapeOperator& op);

 protected:
  void ExchangeServices(ZavOperatorRecord& record);
  void ExchangeOtherBodies(ZavOperatorRecord& record);
  void ExchangeOptions(ZavOperatorRecord& record);  // that no record has a place for
  void CheckBodies() const;
  bool _DirectEditing = false, _HasSession = false;
  ZavListPtrZavBody _Session, _Others;
  std::vector<ZavListPtrZavCell> _Cells;  // selected on each of the others

 private:
  void ExchangeBodiesAsOptions(ZavOperatorRecord& record);
  bool _Preview = false, _EditsWholeBodies = false;
  const ZavWumBaseServices* _Services = nullptr;  // to write
  std::unique_ptr<ZavWumBaseServices> _Read;
};

// The same for operators that edit whole bodies, whose records have places of their own for it.
class ZavRiloShapeModifyFaceInputs : public ZavRiloShapeInputs {
 public:
  ZavRiloShapeModifyFaceInputs() = default;
  explicit ZavRiloShapeModifyFaceInputs(const ZavRiloShapeModifyFaceImpl& op);
  void Exchange(ZavOperatorRecord& record);
};

// Inputs of a live operator whose record has no place for the above.
//
//   ZavWriteLiveInputs(stream, SplitInputs{...}, *this);
//   return ZavLoadLiveOperator<Front, SplitInputs>(stream, scale, [](auto& recorded, auto& inputs) { ... });
//   return ZavUpdateLiveOperator<SplitInputs>(stream, *this, [&](auto& inputs) { ... });  // from a further record
template <class Own>
struct ZavLiveInputs : Own {
  ZavRiloShapeInputs others;
  void Exchange(ZavOperatorRecord& record) {
    Own::Exchange(record);
    others.ExchangeAsOptions(record);
  }
};

template <class Inputs>
void ZavWriteLiveInputs(ZavMathStream& stream, Inputs inputs, const ZavRiloShapeExtTopOperator& op,
                        bool isFirst = true) {
  ZavWriteInputs(stream, ZavLiveInputs<Inputs>{std::move(inputs), ZavRiloShapeInputs(op)}, isFirst);
}

template <class Front, class Inputs, class Create>
std::unique_ptr<Front> ZavLoadLiveOperator(ZavMathStream& stream, double scale, const Create& create,
                                           bool needsBody = true) {
  const auto createAndTell = [&](auto& recorded, ZavLiveInputs<Inputs>& inputs) {
    std::unique_ptr<Front> front = create(recorded, inputs);
    if (front) inputs.others.GiveTo(*front);
    return front;
  };
  return ZavLoadOperator<Front, ZavLiveInputs<Inputs>>(stream, scale, createAndTell, needsBody);
}

template <class Inputs, class Front, class Update>
bool ZavUpdateLiveOperator(ZavMathStream& stream, Front& front, const Update& update) {
  return ZavUpdateOperator<ZavLiveInputs<Inputs>>(stream, front, [&](ZavLiveInputs<Inputs>& inputs) {
    if (!update(inputs)) return false;
    inputs.others.GiveTo(front);
    return true;
  });
}
