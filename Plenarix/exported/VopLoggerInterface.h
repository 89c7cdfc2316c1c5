#pragma once
#include <atomic>
#include <fstream>
#include <ios>
#include <mutex>
#include <ostream>
#include <string>
#include <utility>

// The log of the feature model and of the reconstruction, one for the process. A message starts with a level, takes
// values and ends with a manipulator; whether it shows is decided at its start.
//
//   VopLoggerInterface::setVerbosity(1);
//   VopLoggerInterface::log_info(1) << "found " << 5 << " features" << std::endl;
//   VopLoggerInterface::log_info(2) << "not shown" << std::endl;
//
// Threads may log at once: each message is written whole when it ends, one that no manipulator ends before the next one
// of its thread, or with the thread.
class VopLoggerInterface {
 public:
  enum LogLevel { Plain = 0, Debug = 1, Info = 2, Warning = 3, Error = 4 };

  // A level out of range throws std::out_of_range.
  static VopLoggerInterface& log(LogLevel level, int verbosity);
  static VopLoggerInterface& log(int verbosity) { return log(Plain, verbosity); }
  static VopLoggerInterface& log_debug(int verbosity) { return log(Debug, verbosity); }
  static VopLoggerInterface& log_info(int verbosity) { return log(Info, verbosity); }
  static VopLoggerInterface& log_warning(int verbosity) { return log(Warning, verbosity); }
  static VopLoggerInterface& log_error(int verbosity) { return log(Error, verbosity); }

  template <class Value>
  VopLoggerInterface& operator<<(const Value& value) {
    if (std::ostream* message = Message()) *message << value;
    return *this;
  }
  VopLoggerInterface& operator<<(std::ostream& (*manipulator)(std::ostream&));  // ends the message

  // Messages up to this verbosity show; default -1 shows all. A negative verbosity counts as 0.
  static int getVerbosity() { return getInstance()._Verbosity; }
  static void setVerbosity(int verbosity) { getInstance()._Verbosity = verbosity; }
  static bool checkVerbosity(int verbosity);

  // Colours, and whether they outlive a change of output. Default: on a terminal only.
  static std::pair<bool, bool> getColor();
  static void setColor(bool color, bool keep);

  // Default: standard output. A file is opened by the first message that shows; when that fails, an error says so on
  // standard error and messages go there. The stream must outlive its use.
  static void setOutput(std::ostream& stream);
  static void setOutput(const std::string& path, std::ios::openmode mode = std::ios::out);
  static std::string getOutputPath();

  // Gathers the messages of this thread until popBuffer hands them over.
  static void pushBuffer();
  static std::string popBuffer();

  VopLoggerInterface(const VopLoggerInterface&) = delete;
  VopLoggerInterface& operator=(const VopLoggerInterface&) = delete;

 protected:
  static VopLoggerInterface& getInstance();

 private:
  VopLoggerInterface();
  struct Speaker;
  static Speaker& GetSpeaker();    // of this thread
  static std::ostream* Message();  // what this thread says now, null when it is not shown
  void Write(const std::string& text, LogLevel level);
  void ofstreamOpen();
  bool isOstreamTty() const;
  void Redirect(std::ostream& stream);

  mutable std::mutex _Output;  // guards what follows but the verbosity
  std::ostream* _Main;
  std::ofstream _File;
  bool _FilePending = false;
  std::string _OutputPath;
  std::ios::openmode _OpenMode = std::ios::out;
  bool _Color = false, _KeepColor = false, _ColorSet = false;
  std::atomic<int> _Verbosity = -1;
};
