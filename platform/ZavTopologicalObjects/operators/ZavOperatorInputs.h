#pragma once
#include <memory>

#include "ZavGeoFactory.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavLaterBodies.h"
#include "ZavOperatorRecord.h"
#include "ZavTopOperator.h"

class ZavPersistentOperator;

// How operators write their inputs and are made again. What an operator records stands in one struct (see
// ZavOperatorRecord.h); its implementation and its loader need no more than this:
//
//     void Impl::WriteInput(ZavMathStream& stream) {
//       Base::WriteInput(stream);
//       ZavWriteInputs(stream, GetInputs());
//     }
//     std::unique_ptr<Front> ZavLoadRiloShapeSplit(ZavMathStream& stream, double scale) {
//       return ZavLoadOperator<Front, SplitInputs>(stream, scale, [](auto& recorded, SplitInputs& inputs) {
//         return ZavCreateRiloShapeSplitOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
//       });
//     }
//     ZAV_REPLAY_LOADER(RiloShapeSplit)

// A record that is being read: its bodies, and the version of the operator's inputs.
struct ZavRecordedOperator {
  ZavTopOperator::Recorded inputs;
  short version = -1;
  double scale = 1;
  ZavOperatorRecord::ObjectsByTag later;  // what came with a further record

  // False, with a note, without a body or for a version that is not known.
  bool Open(ZavMathStream& stream, short newest, double replayScale, bool needsBody = true);
  // A further record of the stream, which changes the operator that the first one made.
  bool OpenNext(ZavMathStream& stream, short newest, const ZavPersistentOperator& op);

 private:
  bool ReadVersion(ZavMathStream& stream, short newest);
};

// Writes the newest version of a record, under the name that all have, unless the inputs tell other ones.
template <class Inputs>
void ZavWriteVersion(ZavOperatorRecord& record) {
  short version = Inputs::Newest;
  const char* key = "iVersion";
  if constexpr (requires { Inputs::Written; }) version = Inputs::Written;
  if constexpr (requires { Inputs::VersionKey; }) key = Inputs::VersionKey;
  record.Version(version, key);
}

// `isFirst`: the record that makes the operator, not one that changes it.
template <class Inputs>
void ZavWriteInputs(ZavMathStream& stream, Inputs inputs, bool isFirst = true) {
  const auto write = [&](ZavMathStream& to) {
    to.OpenWriteStreamHeader(1, "");
    ZavOperatorRecord record(to);
    record.SetFirst(isFirst);
    ZavWriteVersion<Inputs>(record);
    inputs.Exchange(record);
    to.CloseWriteStreamHeader();
  };
  if (!isFirst && stream.GetModel().factory) {
    ZavMathStream trial;
    ZavMathStream::Contents contents;
    trial.SetContents(&contents);
    write(trial);
    ZavWriteLaterBodies(stream, contents.objects);
  }
  write(stream);
}

// Fields of an opened record. All are read before anything is made of them.
template <class Inputs>
Inputs ZavReadOpenInputs(ZavMathStream& stream, const ZavRecordedOperator& recorded, bool isFirst = true) {
  Inputs inputs = [&] {
    if constexpr (std::is_constructible_v<Inputs, const ZavGeoFactory&>)
      return Inputs(*recorded.inputs.factory);  // defaults that depend on the resolution
    else
      return Inputs();
  }();
  ZavOperatorRecord record(stream, *recorded.inputs.factory, recorded.scale);
  record.SetFirst(isFirst), record.SetVersion(recorded.version), record.SetRecorded(recorded.inputs.inputs);
  if (!isFirst) record.SetLater(recorded.later);
  inputs.Exchange(record);
  stream.CloseReadStreamHeader();
  return inputs;
}

// `create(recorded, inputs)` makes the operator from what was read. Null when the record or the operator is refused.
template <class Front, class Inputs, class Create>
std::unique_ptr<Front> ZavLoadOperator(ZavMathStream& stream, double scale, const Create& create,
                                       bool needsBody = true) {
  ZavRecordedOperator recorded;
  if (!recorded.Open(stream, Inputs::Newest, scale, needsBody)) return nullptr;
  Inputs inputs = ZavReadOpenInputs<Inputs>(stream, recorded);
  std::unique_ptr<Front> front = create(recorded.inputs, inputs);
  if (front) front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  return front;
}

// `update(inputs)` gives the operator what a further record of the stream says; it answers whether it took it.
template <class Inputs, class Update>
bool ZavUpdateOperator(ZavMathStream& stream, const ZavPersistentOperator& op, const Update& update) {
  ZavRecordedOperator recorded;
  if (!recorded.OpenNext(stream, Inputs::Newest, op)) return false;
  Inputs inputs = ZavReadOpenInputs<Inputs>(stream, recorded, false);
  return update(inputs);
}
