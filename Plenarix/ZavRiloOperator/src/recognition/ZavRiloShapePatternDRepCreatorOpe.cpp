/*
 * Marks the instances of a pattern on a body, using a journal that tells which manifolds came from
 * which part of the reference body. The front class is a thin shell around Impl, which does the
 * work on the input body itself and returns that same body. A run first checks that the instances
 * lie where the repeated step leads, then creates the pattern manifolds, then has the outcome
 * checked. Inputs carries the arguments for recording and replay, journal included.
 */
#include "ZavRiloShapePatternDRepCreatorOpe.h"

#include <algorithm>
#include <map>

#include "OperatorIdentifiers.h"
#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloPatternChecker.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavfynBodyUtil.h"

using Front = ZavRiloShapePatternDRepCreatorOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built on the first call, so the meta class of the parent is ready before this one refers to
  // it.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapePatternDRepCreatorOpe",
                                          &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapePatternDRepCreator;
}

namespace {

struct Inputs {
  static constexpr short Newest = 1;
  ZavBody *body = nullptr, *reference = nullptr;
  std::shared_ptr<const ZavHoxJournalList> journal;
  short instances = 0;
  ZavMathTransformation step;
  int mode = 3;
  void Exchange(ZavOperatorRecord& record) {
    record.Object(body, "InputBodyTag");
    record.Object(reference, "ReferenceBodyTag");
    // The journal has its own format and goes straight to the stream, between the reference body
    // and the number of instances. Reading and writing have to keep it at the same place.
    if (record.IsReading())
      journal = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
    else
      ZavfynBodyUtil::StreamJournal(record.GetStream(), journal.get());
    record.Short(instances, "NbInstances");
    record.Move(step, "FaceTransformation");
    record.Option(mode, "PatternMode", 3);
  }
};

class Impl : public ZavRiloShapeExtTopOperator {
 public:
  Impl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body, ZavBody* reference,
       const ZavHoxJournalList& journal, short instances, const ZavMathTransformation& step, int mode)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavBody{body}, configuration),
        _Reference(reference),
        _Journal(configuration),
        _Instances(instances),
        _Step(step),
        _Mode(mode) {
    // Impl works on its own copy, so the caller's journal need not outlive the constructor. The
    // loader relies on this, as it passes a journal owned by its temporary inputs.
    journal.Duplicate(&_Journal);
  }

  const ZavString* GetOperatorId() const override { return &Front::GetDefaultOperatorId(); }
  ZavBody* GetResult() override { return GetInputBody(); }

  int RunPersistentOperator() override {
    ZavBody* body = GetInputBodyWithCheck();
    // Comes before the creator runs, so that a journal that does not fit the step is refused while
    // the body has no pattern manifolds from this run.
    if (!LeadsOn()) RefusePattern();
    ZavCellManifoldSimplePatternCreator agent(_Instances, _Step, nullptr, _Mode);
    agent.SetInstanceDefinition(body, _Reference, &_Journal, GetSoftwareConfiguration());
    const HRESULT status = agent.CreateImageManifolds();
    if (!body->GetLiveBody()) ZAV_THROW(InvalidInternalData);
    // Run whatever status the creator gave: an invalid pattern throws, while a failed status with
    // a valid pattern is reported as 1.
    if (ZavRiloPatternChecker(*body->GetLiveBody()).Run() != ZavRiloPatternChecker::Valid) RefusePattern();
    return status == S_OK ? 0 : 1;
  }

  // Does not return, so the callers need no branch of their own after it.
  [[noreturn]] static void RefusePattern() {
    ZavHoxOutput::GetOut() << "*** Big Error : Pattern is not valid ***\n";
    ZAV_THROW(InvalidInternalData);
  }
  // Whether the instances lie where the step leads: points of the first one on the surfaces of the others.
  bool LeadsOn() const {
    // The inner key is the number the journal gives an instance; faces of several manifolds with
    // the same part and number are gathered in one list.
    std::map<const ZavGeometry*, std::map<int, ZavListPtrZavFace>> instances;  // of each part
    for (const ZavHoxJournalItem* item = _Journal.Next(nullptr); item; item = _Journal.Next(item))
      for (const ZavGeometry* part : item->GetFirstObjs())
        for (ZavGeometry* image : item->GetLastObjs())
          if (const auto* manifold = ZavCast<ZavCellManifold>(image))
            manifold->GetFaces(instances[part][item->GetInfo()]);
    for (const auto& [part, faces] : instances) {
      ZavMathTransformation way;
      // At number i, way is the step applied i times. With a step of 10 along x, instance 3 is
      // compared with instance 0 moved by 30. A missing number is skipped but still moves way on,
      // so later instances keep their place. A part without instance 0 has nothing to compare with
      // and is passed over; the same test guards at(0).
      for (int i = 0; faces.contains(0) && i <= faces.rbegin()->first; ++i, way = _Step * way)
        if (const auto own = faces.find(i); own != faces.end() && !AreImages(faces.at(0), way, own->second))
          return false;
    }
    return true;
  }
  bool AreImages(const ZavListPtrZavFace& faces, const ZavMathTransformation& way,
                 const ZavListPtrZavFace& others) const {
    // One inner point stands for each face, and it has to meet the surface of at least one face of
    // the other instance. Surfaces are compared, not outlines: a point beyond the border of the
    // other face still passes.
    return std::ranges::all_of(faces, [&](const ZavFace* face) {
      const ZavMathPoint there = way * face->GetInnerPoint();
      return std::ranges::any_of(others, [&](const ZavFace* other) {
        ZavSurParam at;
        // The parameters found are evaluated again and the distance measured, so a point merely
        // projected onto the surface does not count as lying on it.
        return other->GetSurface()->GetParamOfPoint(there, at) &&
               other->GetSurface()->EvalPoint(at).DistanceTo(there) <= 10 * GetFactory()->GetResolution();
      });
    });
  }

  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(GetInputBody(), 33);
    // The base class was given just the input body in the constructor, so the reference body has
    // to be declared here as well.
    AddInputBody(_Reference, 34);
    ZavRiloShapeExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  }

  void WriteInput(ZavMathStream& stream) override {
    ZavRiloShapeExtTopOperator::WriteInput(stream);
    // Inputs shares ownership of its journal while _Journal is a plain member, hence the copy for
    // the time of writing.
    auto journal = std::make_shared<ZavHoxJournalList>(GetSoftwareConfiguration());
    _Journal.Duplicate(journal.get());
    ZavWriteInputs(stream, Inputs{GetInputBody(), _Reference, std::move(journal), _Instances, _Step, _Mode});
  }

  void Dump(ZavHoxOutput& output) override {
    output << "Input Body : " << GetInputBody()->GetTag() << "\nPattern Reference Body : " << _Reference->GetTag()
           << "\nBRep Pattern Creation Journal : \n";
    _Journal.Dump(output);
    output << "Number of Instances : " << _Instances << "\nUnitary Transformation : \n";
    _Step.Dump(output);
  }

 private:
  ZavBody* _Reference;
  ZavHoxJournalList _Journal;
  short _Instances;
  ZavMathTransformation _Step;
  int _Mode;
};

}  // namespace

std::unique_ptr<Front> ZavCreateRiloShapePatternDRepCreatorOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                               ZavBody* body, ZavBody* reference,
                                                               const ZavHoxJournalList* journal, short instances,
                                                               const ZavMathTransformation& step, int patternMode) {
  // The journal is dereferenced below to build Impl, and data is dereferenced twice, so null is
  // refused first.
  if (!factory || !data || !body || !reference || !journal) ZAV_THROW(InvalidInternalData);
  return std::make_unique<Front>(factory, *data,
                                 std::make_unique<Impl>(factory, data->GetSoftwareConfiguration(), body, reference,
                                                        *journal, instances, step, patternMode));
}

std::unique_ptr<Front> ZavLoadRiloShapePatternDRepCreator(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    // The arguments follow the order of the factory function, not that of the record, where the
    // bodies come first.
    return ZavCreateRiloShapePatternDRepCreatorOpe(recorded.factory, &recorded.data, inputs.body, inputs.reference,
                                                   inputs.journal.get(), inputs.instances, inputs.step, inputs.mode);
  });
}
ZAV_REPLAY_LOADER(RiloShapePatternDRepCreator)
