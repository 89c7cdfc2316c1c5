/*
 * Turns streamed text into log messages for one process-wide logger. log() starts a message in the
 * calling thread's Speaker, later text is added there, and a manipulator such as std::endl ends
 * it, which hands the whole text to Write or to the thread's buffer. The mutex _Output guards the
 * target, path and colour settings, while Speaker data is per thread and needs no lock.
 */
#include "VopLoggerInterface.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <iostream>
#include <sstream>

#include "ZavHoxOutput.h"

namespace {

// By level.
constexpr std::array<const char*, 5> Headers{"", " DEBUG  - ", " INFO   - ", "WARNING - ", " ERROR  - "};
constexpr std::array<const char*, 5> Colors{"\033[37m", "\033[95m", "\033[92m", "\033[93m", "\033[91m"};
constexpr const char* DefaultColor = "\033[0m";

}  // namespace

// What a thread says is put together here, so that no other speaks in between.
struct VopLoggerInterface::Speaker {
  std::ostringstream message;
  LogLevel level = Plain;
  bool isActive = true;
  bool isGathering = false;
  std::string gathered;

  ~Speaker() { Finish(); }
  void Finish() {
    const std::string text = std::exchange(message, {}).str();
    if (isGathering)
      gathered += text;
    else if (!text.empty())
      getInstance().Write(text, level);
  }
};

VopLoggerInterface::Speaker& VopLoggerInterface::GetSpeaker() {
  thread_local Speaker speaker;
  return speaker;
}

VopLoggerInterface::VopLoggerInterface() : _Main(&std::cout) {
  _Color = isOstreamTty();
}

VopLoggerInterface& VopLoggerInterface::getInstance() {
  static VopLoggerInterface logger;
  return logger;
}

bool VopLoggerInterface::isOstreamTty() const {
  // _Main still names the former stream until the pending file is opened.
  if (_FilePending) return false;
  return (_Main->rdbuf() == std::cout.rdbuf() && isatty(STDOUT_FILENO)) ||
         (_Main->rdbuf() == std::cerr.rdbuf() && isatty(STDERR_FILENO));
}

// A negative threshold lets everything through, and a negative verbosity counts as 0: with
// threshold 1, the values -3, 0 and 1 pass and 2 does not.
bool VopLoggerInterface::checkVerbosity(int verbosity) {
  const int threshold = getVerbosity();
  return threshold < 0 || std::max(verbosity, 0) <= threshold;
}

VopLoggerInterface& VopLoggerInterface::log(LogLevel level, int verbosity) {
  const char* header = Headers.at(level);
  Speaker& speaker = GetSpeaker();
  // Ends an unfinished message first, while level still holds the value that belongs to it.
  speaker.Finish();
  speaker.level = level;
  speaker.isActive = checkVerbosity(verbosity);
  return getInstance() << header;
}

std::ostream* VopLoggerInterface::Message() {
  Speaker& speaker = GetSpeaker();
  return speaker.isActive ? &speaker.message : nullptr;
}

VopLoggerInterface& VopLoggerInterface::operator<<(std::ostream& (*manipulator)(std::ostream&)) {
  Speaker& speaker = GetSpeaker();
  // A suppressed message ends here too; the flag goes back to true so that text streamed without
  // log() shows again.
  if (!std::exchange(speaker.isActive, true)) return *this;
  speaker.message << manipulator;
  speaker.Finish();
  return *this;
}

void VopLoggerInterface::Write(const std::string& text, LogLevel level) {
  const std::lock_guard alone(_Output);
  // A file set by path is opened with the first text written, so a silent run creates none.
  if (_FilePending) ofstreamOpen();
  // Only a terminal sees colours: files, streams and buffers hold the plain text.
  if (ZavHoxOutputCapture::IsActive() && _Main->rdbuf() == std::cout.rdbuf())
    ZavHoxOutput::GetOut() << text;
  else if (_Color && isOstreamTty())
    *_Main << Colors[level] << text << DefaultColor << std::flush;
  else
    *_Main << text << std::flush;
}

std::pair<bool, bool> VopLoggerInterface::getColor() {
  const VopLoggerInterface& logger = getInstance();
  const std::lock_guard alone(logger._Output);
  return {logger._Color, logger._KeepColor};
}

void VopLoggerInterface::setColor(bool color, bool keep) {
  VopLoggerInterface& logger = getInstance();
  const std::lock_guard alone(logger._Output);
  logger._Color = color;
  logger._KeepColor = keep;
  logger._ColorSet = true;
}

// Expects the caller to hold _Output. _FilePending is cleared first because isOstreamTty answers
// false while it is set. A colour choice survives the change of target if setColor was given keep;
// otherwise the terminal check decides anew.
void VopLoggerInterface::Redirect(std::ostream& stream) {
  _FilePending = false;
  _Main = &stream;
  if (!_KeepColor) _ColorSet = _Color = false;
  if (!_ColorSet) _Color = isOstreamTty();
}

void VopLoggerInterface::setOutput(std::ostream& stream) {
  // Ends gathering in this thread and discards the gathered text.
  popBuffer();
  // Comes before the lock, since Finish may call Write, which locks _Output itself.
  GetSpeaker().Finish();
  VopLoggerInterface& logger = getInstance();
  const std::lock_guard alone(logger._Output);
  logger.Redirect(stream);
  logger._File.close();
}

void VopLoggerInterface::setOutput(const std::string& path, std::ios::openmode mode) {
  GetSpeaker().Finish();
  VopLoggerInterface& logger = getInstance();
  const std::lock_guard alone(logger._Output);
  logger._OutputPath = path;
  logger._OpenMode = mode;
  logger._FilePending = true;
}

std::string VopLoggerInterface::getOutputPath() {
  const VopLoggerInterface& logger = getInstance();
  const std::lock_guard alone(logger._Output);
  return logger._OutputPath;
}

void VopLoggerInterface::ofstreamOpen() {
  std::ofstream file(_OutputPath, _OpenMode | std::ios::out);
  if (file) {
    _File = std::move(file);
    Redirect(_File);
  } else {
    Redirect(std::cerr);
    // Goes to std::cerr directly, because Write already holds _Output while this runs.
    std::cerr << Headers[Error] << "cannot open " << _OutputPath << ", messages follow here" << std::endl;
  }
}

// Buffers do not nest: a second push drops what the first has gathered.
void VopLoggerInterface::pushBuffer() {
  Speaker& speaker = GetSpeaker();
  speaker.Finish();
  speaker.isGathering = true;
  speaker.gathered.clear();
}

std::string VopLoggerInterface::popBuffer() {
  Speaker& speaker = GetSpeaker();
  if (speaker.isGathering) speaker.Finish();
  speaker.isGathering = false;
  return speaker.gathered;
}
