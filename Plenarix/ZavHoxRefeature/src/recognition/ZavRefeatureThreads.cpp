/*
 * Builds a thread as a sweep of its profile along a guide that takes volume away, bounded at
 * either end by a sheet revolved around the axis.
 */
#include <numbers>

#include "QelCADSimpleSweep.h"
#include "ZavRefeatureRecognition.h"

std::shared_ptr<QelCADProfileSurface> ZavRefeatureRecognition::CreateThread(
    const ZavTopWithoutThreads::Thread& thread) {
  // Handed over before anything can fail, so the wires are not lost when no profile comes out.
  _TemporaryBodies.Append(thread.profile), _TemporaryBodies.Append(thread.guide);
  const auto profile = _Profiles.CreateForRevolve(thread.profile, thread.axis, true);
  if (!profile) return nullptr;
  const std::shared_ptr<QelCADSketch> section = profile, guide = _Profiles.CreateGuide(thread.guide, thread.axis);
  const auto sweep = std::make_shared<QelCADSimpleSweep>(section, guide, true);
  sweep->setRemoveVolume(true);
  for (const bool isFirst : {true, false}) {  // the first limit is the one ahead
    // An end without a wire sets no limit on that side.
    if (!thread.ends[isFirst]) continue;
    _TemporaryBodies.Append(thread.ends[isFirst]);
    sweep->setLimitingFeature(CreateSheet({thread.ends[isFirst], thread.axis, 2 * std::numbers::pi, true}),
                              QelCADProfileSurface::UpToSurface, isFirst, 0);
  }
  ZavListPtrZavFace faces = thread.faces;
  sweep->SetFeatureBrepFaces(faces);
  return sweep;
}
