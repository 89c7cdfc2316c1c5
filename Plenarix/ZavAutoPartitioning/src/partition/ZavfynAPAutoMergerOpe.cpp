/*
 * Takes walls out of a partitioned body, so that the volumes on both sides become one. Up to four
 * passes choose the walls: around unsweepable volumes, between ribbon compatible ones, between
 * start/target compatible ones and, if versioning asks for it, those of low quality. Each pass
 * judges the volumes of the body as merged so far, computes the interfaces between them and hands
 * these to Merge, so a later pass works on what an earlier one left. Faces to keep are followed
 * from body to body. The faces taken out are gathered by reason, for records, dumps and comparison
 * in a replay.
 */
#include "ZavfynAPAutoMergerOpe.h"

#include <map>

#include "MergeDecisions.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "VolumesInRun.h"
#include "ZavHoxReplay.h"
#include "ZavJexVolumeMergerOpe.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

using Interface = ZavfynAPSweepableBodiesInterface;
using Interfaces = ZavListPtr<Interface>;

namespace OperatorIdentifiers {
const ZavString fynAPAutoMerger("fynAPAutoMerger");
}

namespace {
struct MergedFaces {
  static constexpr short Newest = 3;
  ZavListPtrZavFace unsweepable, ribbonCompatible, startTargetCompatible;

  // The order here is the order in the stream. Lists that an older record does not hold stay as
  // they are, which is empty for a fresh object.
  void Exchange(ZavOperatorRecord& record) {
    record.Objects(unsweepable);
    if (record.Since(2)) record.Objects(ribbonCompatible);
    if (record.Since(3)) record.Objects(startTargetCompatible);
  }
  bool IsSameAs(const MergedFaces& before, ZavHoxOutput& output, int level) const;
  void Dump(ZavHoxOutput& output) const { Dump(output, "Merged", "start/target"); }
  void DumpRecorded(ZavHoxOutput& output) const { Dump(output, "Reference merged", "start target"); }

 private:
  void Dump(ZavHoxOutput& output, const std::string& merged, const std::string& ends) const;
};

bool MergedFaces::IsSameAs(const MergedFaces& before, ZavHoxOutput& output, int level) const {
  const struct {
    const ZavListPtrZavFace &now, &then;
    std::string right, wrong, list;
  } comparisons[] = {
      {unsweepable, before.unsweepable, "unsweepable interfaces", "unsweepable interface", "Unsweepable"},
      {ribbonCompatible, before.ribbonCompatible, "ribbon compatible interfaces", "ribbon compatible interfaces",
       "RibbonCompatible"},
      {startTargetCompatible, before.startTargetCompatible, "start/target compatible interfaces",
       "start/target compatible interfaces", "StartTargetCompatible"}};
  bool isSame = true;
  // The level says how many lists count, from the first on: with 2, startTargetCompatible is
  // neither compared nor reported. The loop goes on after a difference, so that the output has a
  // verdict for each list that counts.
  for (int i = 0; i < std::min(level, 3); ++i) {
    const auto& [now, then, right, wrong, list] = comparisons[i];
    const bool areSame = now.IsSameSet(then);
    isSame = isSame && areSame;
    output << " Validate merged " << (areSame ? right + ": OK\n" : wrong + ": KO\n");
    if (areSame) continue;
    // Both directions are needed: the first list has faces merged only now, the second those
    // merged only in the reference.
    ZavfynUtilDebug::DumpList(now.Difference(then), "_Merged" + list + "InterfaceFaceList", output);
    ZavfynUtilDebug::DumpList(then.Difference(now), "_ReferenceMerged" + list + "InterfaceFaceList", output);
  }
  return isSame;
}

void MergedFaces::Dump(ZavHoxOutput& output, const std::string& merged, const std::string& ends) const {
  const std::pair<const ZavListPtrZavFace&, std::string> lists[] = {
      {unsweepable, merged + " unsweepable"},
      {ribbonCompatible, merged + " ribbon compatible"},
      {startTargetCompatible, merged + " " + ends + " compatible"}};
  for (const auto& [faces, title] : lists) {
    output << "\n" << title << " interfaces:\n";
    ZavfynUtilDebug::DumpList(faces, title + " interfaces' faces:", output);
  }
}

// Volumes that become one when the walls between them go. Where one of these is to stay, they do not, on whatever way
// around it.
class JoinedVolumes {
 public:
  using Volume = const ZavfynAPSweepableBody*;
  // All pairs have to be known before the first Join, as a join already made is not looked at
  // again.
  void KeepApart(Volume one, Volume other) { _Apart.emplace_back(one, other); }
  // Compares groups, not single volumes. If A and B are kept apart and A has joined C, then C and
  // B both fall on the groups of that pair, and the answer is no. Two volumes already in one group
  // may join again, which lets further walls between them go too.
  bool MayJoin(Volume one, Volume other) const {
    const Volume group = GroupOf(one), otherGroup = GroupOf(other);
    return std::none_of(_Apart.begin(), _Apart.end(), [&](const auto& pair) {
      const Volume first = GroupOf(pair.first), second = GroupOf(pair.second);
      return (first == group && second == otherGroup) || (first == otherGroup && second == group);
    });
  }
  // Each volume points straight at the head of its group. After Join(A, B) both point at A;
  // Join(C, A) then sets A to C, and the loop moves B from A to C as well. Without the loop B
  // would stay behind in a group of its own.
  void Join(Volume one, Volume other) {
    const Volume group = GroupOf(one), joined = GroupOf(other);
    _GroupOf[group] = group, _GroupOf[joined] = group;
    for (auto& [volume, its] : _GroupOf)
      if (its == joined) its = group;
  }

 private:
  // A volume that has joined nothing is not in the map and is its own group.
  Volume GroupOf(Volume volume) const {
    const auto found = _GroupOf.find(volume);
    return found == _GroupOf.end() ? volume : found->second;
  }
  std::vector<std::pair<Volume, Volume>> _Apart;
  std::map<Volume, Volume> _GroupOf;
};
}  // namespace

class ZavfynAPAutoMergerImpl : public ZavfynRecordedAnalysis<MergedFaces> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynAPAutoMerger; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  MergedFaces GetFindings() const override { return _Merged; }

  ZavFaceHashTable toKeep;
  ZavHoxJournalList* volumeJournal = nullptr;

 private:
  const char* GetTitle() const override { return "|               Auto  Merger                |"; }
  void MarkMergedFaces() const;
  bool JudgeVolumes();
  SweepableBodies GradeVolumes(ZavListPtrZavFace& inconsistent);
  // Holds what Merge needs after the volumes have been judged anew. Interfaces may point into
  // _Volumes, which JudgeVolumes replaces, so they must not be read from then on.
  struct Wall {
    ZavCell* volume;  // on one side of it
    bool isBetweenSwept;
    ZavListPtrZavFace faces;
  };
  // Gives 1 when the merger yields no body or the caller stops it, with _Current back at the body
  // before. Otherwise gives 0, even if no wall could go.
  template <class IsMerged>
  int Merge(const Interfaces& interfaces, ZavListPtrZavFace& merged, IsMerged isMerged);

  // The body as merged so far, beginning with the input. Merge puts each attempt here to have it
  // judged, and goes back when it does not stand.
  ZavPersistentBody* _Current = nullptr;
  ZavFaceHashTable _Kept;    // what has become of those to keep
  SweepableBodies _Volumes;  // of the current body; kept while it holds them
  MergedFaces _Merged;
};

int ZavfynAPAutoMergerImpl::RunPersistentOperator() {
  _Current = GetInputPersistentBody();
  // A copy, since Merge replaces these faces by their images. The caller's own stay in toKeep, for
  // WriteInput and for another run.
  _Kept = toKeep;
  _Merged = {};
  if (!JudgeVolumes()) return 1;
  Interfaces interfaces;
  ZavfynAPSweepableBody::ComputeInterfaces(PointersTo(_Volumes), &interfaces);
  Merge(interfaces, _Merged.unsweepable, MergeDecisions::IsUnsweepable);

  // What is decided in one pass binds the rest of it.
  int status = 0;
  const auto runPass = [&](ZavListPtrZavFace& merged, auto isMerged) {
    // Needed although Merge judges too: when it has given up its last wall, _Volumes still
    // describes the rejected body and not _Current.
    if (!JudgeVolumes()) return status = 1;
    ZavListPtrZavFace inconsistent;
    // Has to outlive the call of Merge, as the interfaces point to these copies.
    const SweepableBodies graded = GradeVolumes(inconsistent);
    Interfaces between;
    ZavfynAPSweepableBody::ComputeInterfaces(PointersTo(graded), &between);
    MergeDecisions decisions(between);
    return status =
               Merge(between, merged, [&](const Interface& each) { return isMerged(decisions, each, inconsistent); });
  };
  runPass(_Merged.ribbonCompatible,
          [](auto& decisions, auto& each, auto&) { return decisions.IsRibbonCompatible(each); });
  runPass(_Merged.startTargetCompatible, [](auto& decisions, auto& each, auto& inconsistent) {
    return decisions.IsStartTargetCompatible(each, inconsistent);
  });
  if (GetWeekVersioning("AP_AutoMerger_Quality", 0, false))
    runPass(_Merged.unsweepable, [](auto&, auto& each, auto&) { return MergeDecisions::IsOfLowQuality(each); });

  _Volumes.clear();
  if (IsWatched()) MarkMergedFaces();
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  // Leads straight from the input to the last body. The journals of the single merges are dropped
  // with each attempt.
  GetPersistentCellInfra()->FillHoxJournal(_Current, journal.get(), {GetInputPersistentBody()});
  SetPersistentBodyResultAndLastJournalResult(_Current, journal.release());
  return status;
}

void ZavfynAPAutoMergerImpl::MarkMergedFaces() const {
  ZavfynUtilDebug::PutColorOnList(_Merged.unsweepable, 9, 6, 5);
  ZavfynUtilDebug::PutColorOnList(_Merged.ribbonCompatible, 8, 4, 1);
  ZavfynUtilDebug::PutColorOnList(_Merged.startTargetCompatible, 8, 4, 1);
}

// False when the caller stopped it.
bool ZavfynAPAutoMergerImpl::JudgeVolumes() {
  ZavListPtrZavPersistentBody parts;
  ZavfynBodyUtil::GetMonoVolumePBodyList(_Current, parts);
  // Judgements are taken over for volumes that a merge did not touch; only the others are judged
  // again.
  SweepableBodies known = std::move(_Volumes);
  _Volumes.clear();
  const auto volumeOf = [](const ZavBody* body) {
    ZavListPtrZavCell volumes;
    body->GetAllCells(3, volumes);
    return volumes[1];
  };
  for (ZavPersistentBody* part : parts) {
    // Compares the volume cells, not the bodies around them. An entry that was moved out for an
    // earlier part is empty, hence the first test.
    const auto isSame = [&](const auto& volume) {
      return volume && volumeOf(volume->GetBody()) == volumeOf(part->GetBody());
    };
    const auto before = std::find_if(known.begin(), known.end(), isSame);
    _Volumes.push_back(before == known.end() ? JudgeVolume(*this, *_Current, *part, parts) : std::move(*before));
    // Leaves no half-filled list behind when a judgement is missing.
    if (!_Volumes.back()) return _Volumes.clear(), false;
  }
  return true;
}

SweepableBodies ZavfynAPAutoMergerImpl::GradeVolumes(ZavListPtrZavFace& inconsistent) {
  const SweepableBodies agreed = AgreeOnDirections(*this, *_Current, PointersTo(_Volumes), inconsistent);
  SweepableBodies graded;
  // A volume without a grade is left out. It then has no interface in this pass, so its walls
  // stay.
  for (const auto& volume : agreed)
    if (auto copy = GradeVolume(*this, *volume)) graded.push_back(std::move(copy));
  return graded;
}

// Takes out all faces between two volumes together. A merger that fails leaves them as they are, and so do volumes that
// could be swept apart, but not as one.
template <class IsMerged>
int ZavfynAPAutoMergerImpl::Merge(const Interfaces& interfaces, ZavListPtrZavFace& merged, IsMerged isMerged) {
  std::vector<Wall> walls;
  JoinedVolumes joined;
  // Goes through all interfaces before any volumes join, since a face to keep may come late in the
  // list. One such face holds back all faces between its two volumes.
  for (const Interface* interface : interfaces)
    if (interface->bodies.Size() == 2 && _Kept.Contains(interface->face))
      joined.KeepApart(interface->bodies[1], interface->bodies[2]);
  for (const Interface* interface : interfaces) {
    // Only a face between exactly two volumes is a wall that can go. These lists count from 1.
    if (interface->bodies.Size() != 2) continue;
    const ZavfynAPSweepableBody *one = interface->bodies[1], *other = interface->bodies[2];
    // The order matters: isMerged is not even asked about a wall that has to stay.
    if (!joined.MayJoin(one, other) || !isMerged(*interface)) continue;
    joined.Join(one, other);
    // Takes all faces between the two, not just the one of this interface. Volumes with several
    // common faces can give the same wall more than once, which AppendIfAbsent evens out below.
    walls.push_back({FindVolume(*_Current->GetBody(), *one->GetBody()),
                     one->HasSweepDirection() && other->HasSweepDirection(), one->GetInterfaceFacesWith(other)});
  }
  ZavPersistentBody* const apart = _Current;
  ZavHoxJournalList ownJournal(GetSoftwareConfiguration());
  ZavHoxJournalList& volumes = volumeJournal ? *volumeJournal : ownJournal;
  // Each round begins again from the body before, with the walls that are left. If 2 of 5 walls
  // spoil a volume, the next round takes out the other 3. A round that is rejected drops at least
  // one wall, so this ends.
  while (!walls.empty()) {
    ZavListPtrZavFace between;
    for (const Wall& wall : walls) between.AppendIfAbsent(wall.faces);
    const std::int64_t before = volumes.GetLastNumber();
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto merger = ZavCreateJexVolumeMergerOpe(GetFactory(), &data, apart->GetBody(), between);
    merger->SetVolumeJournalList(&volumes);
    _Current = GetPersistentCellInfra()->RunTopOperator(merger.get(), {apart}, GetPersistentContext());
    if (!_Current || !JudgeVolumes()) return _Current = apart, 1;
    // Follows the volume beside the wall to what it has become. The wall is spoilt if that has no
    // sweep direction though both sides had one. For other walls the list stays empty, so they
    // never count as spoilt.
    const auto isSpoilt = [&](const Wall& wall) {
      ZavListPtrZavGeometry now;
      if (wall.isBetweenSwept) volumes.FindLasts(wall.volume, now);
      return std::ranges::any_of(_Volumes, [&](const auto& volume) {
        return !volume->HasSweepDirection() && now.Contains(FindVolume(*_Current->GetBody(), *volume->GetBody()));
      });
    };
    if (std::erase_if(walls, isSpoilt) == 0) {
      volumes.Tass();
      // Later passes meet the faces of the new body, so each face to keep gives way to its images
      // there. One that was split is kept in all its pieces; one without images drops out.
      const ZavFaceHashTable kept = std::exchange(_Kept, {});
      for (ZavFace* face : kept) {
        ZavListPtrZavCell images;
        GetPersistentCellInfra()->GetCellImages(face, apart, _Current, images);
        for (ZavCell* image : images) _Kept.Insert(image->GetAsFace());
      }
      // Only now, so that faces of rejected attempts are never reported as merged.
      merged.AppendIfAbsent(between);
      return 0;
    }
    // Otherwise the next round would follow volumes into a body that was given up.
    volumes.RemoveReports({before, volumes.GetLastNumber()});
    _Current = apart;
  }
  return 0;
}

// --- Records ------------------------------------------------------------------------------------------

namespace {
struct MergerInputs {
  static constexpr short Newest = 3;
  ZavListPtrZavFace toKeep;
  void Exchange(ZavOperatorRecord& record) {
    if (record.Since(1)) record.Objects(toKeep);
  }
};
}  // namespace

// The part of the base comes first in the stream, then the faces to keep as the caller gave them,
// not their images after a run.
void ZavfynAPAutoMergerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream, MergerInputs{toKeep.GetList()});
}

std::unique_ptr<ZavfynAPAutoMergerOpe> ZavLoadfynAPAutoMerger(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynAPAutoMergerOpe, MergerInputs>(stream, 1, [](auto& recorded, MergerInputs& inputs) {
    auto merger = ZavCreatefynAPAutoMergerOpe(recorded.factory, recorded.data, *recorded.GetBody());
    merger->SetToKeepFaceHT(inputs.toKeep);
    return merger;
  });
}
ZAV_REPLAY_LOADER(fynAPAutoMerger)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynAPAutoMergerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynAPAutoMerger;
}
// Adds to the faces given before; it does not replace them.
void Front::SetToKeepFaceHT(const ZavFaceHashTable& faces) {
  Implementation().toKeep.Insert(faces);
}
// The list stays the caller's and has to last until the run is over. Without one, Merge uses a
// list of its own.
void Front::SetVolumeJournalList(ZavHoxJournalList* journal) {
  Implementation().volumeJournal = journal;
}

std::unique_ptr<Front> ZavCreatefynAPAutoMergerOpe(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& partition) {
  return CreateAnalysis<Front, ZavfynAPAutoMergerImpl>(factory, data, partition);
}
std::unique_ptr<Front> ZavCreatefynAPAutoMergerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                   ZavPersistentBody& partition, ZavPersistentCellInfra& infra) {
  return CreateAnalysis<Front, ZavfynAPAutoMergerImpl>(factory, data, partition, infra);
}
