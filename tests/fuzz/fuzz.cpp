// Feeds damaged records, models, JSON texts and feature trees to their readers, and runs what these accept: fuzz
// SECONDS [FIRST]. Each input follows from its number alone, and a process of its own reads them, so that one that
// crashes it, hangs or takes more than ten times its size in memory (and what the kernel needs anyway) is found and
// repeated by that number. Exit status 1 when there was one.

#include <sys/resource.h>

#include <BRepBuilderAPI_NurbsConvert.hxx>
#include <chrono>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <iostream>
#include <random>
#include <stdexcept>

#include "QelCADEdgeFillet.h"
#include "QelCADExtrude.h"
#include "QelCADFeatureTree.h"
#include "QelCADRevolve.h"
#include "QelCADShell.h"
#include "QelCADSketch.h"
#include "QelCADSketchLine.h"
#include "QelCADSplit.h"
#include "RecordedOperators.h"
#include "Trials.h"
#include "ZavBodyKernel.h"
#include "ZavDeclOpFactory.h"
#include "ZavError.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"

namespace {

using Clock = std::chrono::steady_clock;
using Random = std::mt19937_64;

constexpr rlim_t KernelMemory = 64 << 20;
// Chooses the kind of damage and the checksums that InputOf mends: none for Text, those inside for
// Record, and for Model the one at its end too.
enum class Form { Record, Model, Text };

struct Reader {
  std::string name, whole;  // and a sound input
  std::function<void(const std::string&)> read;
  Form form = Form::Record;
};

// What a reader takes follows from its input; what it has read is as large as it likes.
void LimitMemory(size_t inputSize) {
  // The limit is on the whole address space, so what the process already has is added first; statm
  // begins with that size in pages. An input of 1 MB leaves 10 MB and 64 MiB on top of it.
  rlim_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  // Just the soft limit is lowered. With a lower hard one, an ordinary process could not raise the
  // limit again for its next input.
  const rlimit limit{pages * static_cast<rlim_t>(sysconf(_SC_PAGESIZE)) + 10 * inputSize + KernelMemory, RLIM_INFINITY};
  setrlimit(RLIMIT_AS, &limit);
}
// Called by most readers once the input is loaded, and again by main, since a refused input leaves
// the reader before its own call.
void LimitMemoryNoMore() {
  constexpr rlimit unlimited{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_AS, &unlimited);
}

// --- What is read -----------------------------------------------------------------------------------------------

std::string TreeText() {
  const auto profile = [] {
    const Eigen::Vector2d a(0, 0), b(1, 0), c(1, 1);
    auto sketch = std::make_shared<QelCADSketch>(true, std::make_shared<QelCADPlane>());
    for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, a}})
      sketch->addSegment(std::make_shared<QelCADSketchLine>(from, to));
    sketch->setAxis({0, 0}, {0, 1});
    return sketch;
  };
  const auto pad = std::make_shared<QelCADExtrude>(profile(), true, Eigen::Vector3d(0, 0, 1), 10, false, 2);
  const auto shaft = std::make_shared<QelCADRevolve>(profile(), true, 90, 30);
  // This and the split refer to the pad, so the tree has links between features and is more than a
  // list of them.
  shaft->setLimitingFeature(pad, QelCADProfileSurface::UpToSurface, true, 0.5);
  QelCADFeatureTree tree;
  tree.addProfileSurfaceFeature(pad);
  tree.addProfileSurfaceFeature(shaft);
  tree.addOther3DFeature(std::make_shared<QelCADSplit>(pad, true));
  tree.addOther3DFeature(std::make_shared<QelCADEdgeFillet>(QelCADEdgeFillet::PointLists{{{1, 2, 3}}, {}}, 5));
  tree.addOther3DFeature(std::make_shared<QelCADShell>(QelCADShell::PointLists{{{1, 2, 3}, {4, 5, 6}}}, 0.7));
  return tree.exportToJson().ToString();
}

// What can be read must be written so that it can be read again.
void ReadTree(const std::string& text) {
  ZavJexJsonParser document, again;
  if (FAILED(document.Parse(text))) return;
  std::string written;
  try {
    written = QelCADFeatureTree(document).exportToJson().ToString();
  } catch (const std::runtime_error&) {
    return;  // the documented refusal
  }
  if (FAILED(again.Parse(written))) throw std::logic_error("writes a tree that is no JSON");
  // Not in a try block: a tree the library wrote itself may not be refused, so even a
  // runtime_error ends the process here. With round brackets this line would declare another
  // variable named again.
  QelCADFeatureTree{again};
}

// Refusals pass; a reader that runs out of memory does not.
template <class Work>
void Read(const Work& work) {
  try {
    work();
  } catch (const ZavError& error) {
    // Under LimitMemory this reason means that the input made its reader take too much. It is
    // compared word for word, so with other wording such an error would pass as a refusal.
    for (const std::string& reason : error.GetParameters())
      if (reason == "more than fits into memory") throw std::length_error(reason);
  }
}

// A forged record may hold any solid; edits promise something for sound ones.
bool HasSoundInputs(const ZavTopOperator& op) {
  ZavListPtrZavBody bodies, others;
  op.ReadInputBodies(bodies, others);
  bodies.Append(others);
  // A null body counts as unsound, and the order of the two tests keeps it from IsValid. With no
  // bodies at all the answer is true, so such an operator is run.
  return std::all_of(bodies.begin(), bodies.end(), [](const ZavBody* body) { return body && IsValid(body); });
}

void ReadModel(const std::string& bytes) {
  Read([&] {
    ZavGeoFactory factory;
    std::istringstream stream(bytes);
    factory.Read(stream);
    LimitMemoryNoMore();
    ZavListPtrZavBody bodies;
    factory.GetBodies(bodies);
    for (const ZavBody* body : bodies) body->GetVolume();
  });
}

// A number picks its reader by the remainder, so a reader more or less gives old numbers other
// inputs.
std::vector<Reader> Readers() {
  std::vector<Reader> readers;
  // The reader keeps a reference to the kind, which must therefore be an entry of recorded::kinds
  // and not a copy. Its sound input is what an operator writes before it has run.
  const auto add = [&](const std::string& name, const recorded::Kind& kind, recorded::Maker& maker) {
    ZavMathStream record;
    kind.make(maker)->WriteInput(record);
    readers.push_back({name, record.GetBytes(), [&kind](const std::string& bytes) {
                         // Declared outside the work given to Read, so it outlives the stream and
                         // the operator that use it.
                         const auto keeper = SharedPtr<ZavDeclOpFactory>::Take(new ZavDeclOpFactory);
                         Read([&] {
                           ZavMathStream stream(bytes);
                           stream.SetReplay(keeper.get());
                           const recorded::Operator op = kind.load(stream);
                           LimitMemoryNoMore();
                           if (op && HasSoundInputs(*op)) op->Run();
                         });
                       }});
  };
  for (const recorded::Kind& kind : recorded::kinds) {
    recorded::Maker maker;
    add(kind.name, kind, maker);
  }
  recorded::Maker freeForms;
  const TopoDS_Shape& block = ZavShapeOf(*freeForms.scene.Block(100, 60, 40));
  // The same block with its surfaces turned into NURBS, on a copy because of the true. This brings
  // free-form geometry into a record of the first kind and, through the same factory, into the
  // model.
  freeForms.block = ZavBodyOf(freeForms.scene.factory, BRepBuilderAPI_NurbsConvert(block, true).Shape());
  freeForms.side = {FaceAt(freeForms.block, {50, 0, 10})};
  add("free forms", recorded::kinds[0], freeForms);
  std::ostringstream model;
  freeForms.scene.factory.Write(model);
  readers.push_back({"model", model.str(), ReadModel, Form::Model});
  readers.push_back({"feature tree", TreeText(), ReadTree, Form::Text});
  return readers;
}

// --- Damage -----------------------------------------------------------------------------------------------------

// That of a model stands at its end.
void MendChecksum(std::string& record, size_t begin, size_t size) {
  // The size includes the 8 bytes of the sum and may be damaged itself. It is compared by
  // subtraction, as begin + size could overflow; begin must not lie behind the end of the record.
  if (size < 8 || size > record.size() - begin) return;
  // FNV-1a with 64 bits over all but the last 8 bytes. Without the cast to unsigned char, a
  // negative char would be widened with ones and change the upper bits of the sum.
  std::uint64_t sum = 0xcbf29ce484222325u;
  for (size_t i = begin; i < begin + size - 8; ++i)
    sum = (sum ^ static_cast<unsigned char>(record[i])) * 0x100000001b3u;
  std::memcpy(&record[begin + size - 8], &sum, 8);
}

// Most readers are never reached unless the checksums are right: that of a record, or of one within it, may be 0.
void MendChecksums(std::string& record) {
  for (size_t at = 0; (at = record.find("PLXR\2", at)) != std::string::npos && at + 13 <= record.size(); ++at)
    std::memset(&record[at + 5], 0, 8);
  // Comes after the zeros above, since those may lie within a model and count in its sum. The mark
  // takes 7 bytes and the size 8, so the content starts at 15.
  for (size_t at = 0; (at = record.find("t\5Model", at)) != std::string::npos && at + 15 <= record.size(); ++at) {
    std::uint64_t size = 0;
    std::memcpy(&size, &record[at + 7], 8);
    MendChecksum(record, at + 15, size);
  }
}

void DamageText(std::string& text, Random& random) {
  static const char* const words[] = {"null", "-1", "1e999", "[]", "{}", "\"\"", "[[", "0", "99999999999999999999",
                                      "true"};
  const size_t at = random() % text.size();
  // The word replaces what stands before the next separator: in {"a":10} with the place on the 1,
  // the 10 may become null. On a separator itself, the word is put in before it.
  const size_t end = text.find_first_of(",]}:", at);
  if (random() % 4 == 0 || end == std::string::npos)
    text[at] = static_cast<char>(random());
  else
    text.replace(at, end - at, words[random() % std::size(words)]);
}

void DamageRecord(std::string& record, Random& random) {
  static constexpr std::int64_t numbers[] = {0,         -1,        1,         2,         255,          65535,
                                             INT32_MAX, INT32_MIN, INT64_MAX, INT64_MIN, 1'000'000'000};
  static constexpr double values[] = {
      0, 1e-300, 1e300, -1, 1e-7, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()};
  // Spares the first 5 bytes, as many as the mark of a record has. The last possible place is 5 +
  // size - 13, which is 8 before the end, so the 8 bytes written below fit. The record must be
  // longer than 12 bytes.
  char* const at = &record[5 + random() % (record.size() - 12)];
  switch (random() % 5) {
    case 0:
      *at = static_cast<char>(*at ^ (1 << random() % 8));
      break;
    case 1:
      std::memcpy(at, &numbers[random() % std::size(numbers)], 8);
      break;
    case 2:
      std::memcpy(at, &values[random() % std::size(values)], 8);
      break;
    case 3:
      *at = static_cast<char>(*at + static_cast<char>(random() % 5) - 2);
      break;
    default:
      // The two stretches may overlap, which memcpy does not allow.
      std::memmove(at, &record[random() % (record.size() - 8)], 8);
  }
}

std::string InputOf(const Reader& reader, std::uint64_t number) {
  // The standard lays down the sequence of this generator, and remainders are used instead of
  // distributions, whose results differ between libraries. A number therefore gives the same draws
  // wherever it is run.
  Random random(number);
  std::string input = reader.whole;
  for (size_t faults = 1 + random() % 4; faults > 0; --faults)
    (reader.form == Form::Text ? DamageText : DamageRecord)(input, random);
  // One binary input in 16 keeps its checksums as the damage left them, so that the checks
  // themselves are tried as well.
  if (reader.form == Form::Text || random() % 16 == 0) return input;
  MendChecksums(input);
  // Has to be last, as this sum covers the sums inside the model that were just changed.
  if (reader.form == Form::Model) MendChecksum(input, 0, input.size());
  return input;
}

}  // namespace

int main(int count, char** words) {
  if (count < 2) return std::cerr << "fuzz SECONDS [FIRST]\n", 2;
  const std::vector<Reader> readers = Readers();
  // Set before the first process starts, so all of them share one deadline. It is looked at
  // between trials, and a trial under way goes on beyond it.
  const auto end = Clock::now() + std::chrono::seconds(std::stoul(words[1]));
  const std::uint64_t first = count > 2 ? std::stoull(words[2]) : std::random_device()();
  size_t findings = 0;
  const Trials trials{[&](std::uint64_t) { return Clock::now() >= end; },
                      [&](std::uint64_t number) {
                        // Silences the process that makes the trials and not the one that reports,
                        // which has a stream of its own after the fork.
                        std::cout.setstate(std::ios::failbit);  // readers of trees tell what is missing
                        const Reader& reader = readers[number % readers.size()];
                        // Made before the limit is set, so its bytes are already in the size that
                        // LimitMemory starts from.
                        const std::string input = InputOf(reader, number);
                        LimitMemory(input.size());
                        reader.read(input);
                        LimitMemoryNoMore();
                      },
                      [&](std::uint64_t number, const char* how) {
                        std::cout << "input " << number << " (" << readers[number % readers.size()].name << ") " << how
                                  << std::endl;
                        ++findings;
                        return number + 1;
                      }};
  const std::uint64_t last = trials.Run(first);
  std::cout << last - first << " inputs from " << first << ", " << findings << " findings\n";
  return findings > 0;
}
