#include "VopLoggerInterface.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <iostream>

namespace {

// By level.
constexpr std::array<const char*, 5> Headers{"", " DEBUG  - ", " INFO   - ", "WARNING - ", " ERROR  - "};
constexpr std::array<const char*, 5> Colors{"\033[37m", "\033[95m", "\033[92m", "\033[93m", "\033[91m"};
constexpr const char* DefaultColor = "\033[0m";

}  // namespace

VopLoggerInterface::VopLoggerInterface() : _Main(&std::cout), _Current(&std::cout) {
  _Color = isOstreamTty();
}

VopLoggerInterface& VopLoggerInterface::getInstance() {
  static VopLoggerInterface logger;
  return logger;
}

bool VopLoggerInterface::isOstreamTty() const {
  if (_FilePending) return false;
  return (_Main->rdbuf() == std::cout.rdbuf() && isatty(STDOUT_FILENO)) ||
         (_Main->rdbuf() == std::cerr.rdbuf() && isatty(STDERR_FILENO));
}

// Only a terminal sees colours: files, streams and the buffer hold the plain text.
void VopLoggerInterface::SwitchColor(const char* escape) {
  if (_Color && _Current == _Main && isOstreamTty()) *_Current << escape;
}

bool VopLoggerInterface::checkVerbosity(int verbosity) {
  const int threshold = getVerbosity();
  return threshold < 0 || std::max(verbosity, 0) <= threshold;
}

VopLoggerInterface& VopLoggerInterface::log(LogLevel level, int verbosity) {
  VopLoggerInterface& logger = getInstance();
  const char* header = Headers.at(level);
  logger._Active = checkVerbosity(verbosity);
  if (!logger._Active) return logger;
  if (logger._FilePending && logger._Current == logger._Main) logger.ofstreamOpen();
  logger.SwitchColor(Colors[level]);
  return logger << header;
}

VopLoggerInterface& VopLoggerInterface::operator<<(std::ostream& (*manipulator)(std::ostream&)) {
  if (_Active) {
    SwitchColor(DefaultColor);
    *_Current << manipulator;
  }
  _Active = true;
  return *this;
}

void VopLoggerInterface::setColor(bool color, bool keep) {
  VopLoggerInterface& logger = getInstance();
  logger._Color = color;
  logger._KeepColor = keep;
  logger._ColorSet = true;
}

void VopLoggerInterface::Redirect(std::ostream& stream) {
  _FilePending = false;
  _Main = _Current = &stream;
  if (!_KeepColor) _ColorSet = _Color = false;
  if (!_ColorSet) _Color = isOstreamTty();
}

void VopLoggerInterface::setOutput(std::ostream& stream) {
  VopLoggerInterface& logger = getInstance();
  logger.Redirect(stream);
  logger._File.close();
}

void VopLoggerInterface::setOutput(const std::string& path, std::ios::openmode mode) {
  VopLoggerInterface& logger = getInstance();
  logger._OutputPath = path;
  logger._OpenMode = mode;
  logger._FilePending = true;
}

void VopLoggerInterface::ofstreamOpen() {
  std::ofstream file(_OutputPath, _OpenMode | std::ios::out);
  if (file) {
    _File = std::move(file);
    Redirect(_File);
  } else {
    Redirect(std::cerr);
    std::cerr << Headers[Error] << "cannot open " << _OutputPath << ", messages follow here" << std::endl;
  }
}

void VopLoggerInterface::pushBuffer() {
  VopLoggerInterface& logger = getInstance();
  logger._Buffer.clear();
  logger._Buffer.str("");
  logger._Current = &logger._Buffer;
}

std::string VopLoggerInterface::popBuffer() {
  VopLoggerInterface& logger = getInstance();
  logger._Current = logger._Main;
  return logger._Buffer.str();
}
