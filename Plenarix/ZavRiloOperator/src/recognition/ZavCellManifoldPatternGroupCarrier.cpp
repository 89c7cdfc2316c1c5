/*
 * Gives the copies of a pattern's faces a pattern of their own. For the patterns of the last input
 * body it follows the faces of their instances into the output, sorts the images by the number of
 * the copy and by instance, and declares one pattern per copy with the original's specification. A
 * rotation also has its axis moved along.
 */
#include "ZavCellManifoldPatternGroupCarrier.h"

#include <map>

#include "ZavDRepNavigator.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavfynProjectPilot.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

// The same steps; an axis comes along by the way that the first faces went.
static SharedPtr<Specification> Moved(const Specification& from, const ZavMathVector& way) {
  auto* made = from.GetPatternType() == Specification::Rotation
                   ? new Specification(from.GetNumberOfInstances(), from.GetAngle(),
                                       ZavMathTransformation(way) * from.GetAxis(), from.GetPatternBuildingType())
                   : new Specification(from);
  // The explicit type is not among the arguments of the constructor for rotations, so it is set
  // afterwards.
  made->SetExplicitType(from.GetExplicitType());
  return SharedPtr<Specification>::Take(made);
}

HRESULT ZavCellManifoldPatternGroupCarrier::CreateImageManifolds() {
  auto* manager = dynamic_cast<ZavPersistentCellsBasedCellManifoldsManager*>(GetManager());
  if (!manager || !manager->GetOutputLiveBody() || manager->GetInputPersistentBodies().IsEmpty()) return E_FAIL;
  ZavPersistentBody* input = manager->GetInputPersistentBody(manager->GetInputPersistentBodies().Size());
  ZavLiveBody* before = ZavLiveBody::GetLiveBody(input->GetBody());
  if (!before || GetJexCellManifoldPattern() < 1) return S_OK;
  const ZavPersistentCellCellFollower follower(manager->GetPersistentCellInfra(), {input},
                                               manager->GetOutputPersistentBody());

  for (const auto& pattern : ZavDRepNavigator(before).GetCellManifoldPatternNavigators()) {
    std::map<int, std::vector<ZavListPtrZavFace>> copies;  // by number of the copy, then by instance of the pattern
    std::map<int, ZavMathVector> ways;
    const short count = pattern->GetNumberOfInstances();
    for (short instance = 0; instance < count; ++instance) {
      ZavListPtrZavCell faces;
      pattern->GetInstanceCells(instance, faces);
      for (ZavCell* face : faces) {
        ZavListPtrZavCell images;
        std::vector<int> numbers;
        follower.GetCellsRepresentationsInOutputBodyWithTypes({face}, images, numbers);
        for (int i = 1; i <= images.Size(); ++i) {
          const int number = numbers[i - 1];
          // Numbers below 1 do not mark a copy, and images that are not faces have no place in an
          // instance.
          if (number < 1 || !images[i]->GetAsFace()) continue;
          auto& copy = copies[number];
          // Makes a slot for every instance, so that one without images stays empty and the later
          // ones keep their index. With three instances, a face of instance 1 in copy 2 goes to
          // copies[2][1].
          copy.resize(count);
          copy[instance].Append(images[i]->GetAsFace());
          // Keeps the way of the first face found for this copy; later faces do not change it.
          ways.try_emplace(number, images[i]->GetAsFace()->GetInnerPoint() - face->GetAsFace()->GetInnerPoint());
        }
      }
    }
    for (const auto& [number, instances] : copies)
      ZavRiloPatternUtilities::DeclarePattern(*manager->GetOutputLiveBody(), instances,
                                              Moved(pattern->GetSpecification(), ways[number]));
  }
  return S_OK;
}
