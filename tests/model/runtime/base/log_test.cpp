/*
 * Checks where log output goes and what it looks like: standard output, a log file, a buffer,
 * another domain or a trace. The output is captured and compared with patterns, since times differ
 * from run to run. The log file takes over the program's own lines while it is open, and takes the
 * standard streams as well if told to. Traces keep timed items in a log of fixed size that is
 * printed later.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "model/runtime/base/logger.h"
#include "model/runtime/base/trace_log.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "support/domain_fixture.h"
#include "support/scratch_folder.h"
#include "support/test_files.h"

namespace quarlo_base {
namespace {

class Logs : public DomainFixture {
 protected:
  template <class F>
  static std::string printedBy(F f) {
    testing::internal::CaptureStdout();
    f();
    return testing::internal::GetCapturedStdout();
  }
  // Calls what takes a va_list.
  template <class F>
  static void with(F f, ...) {
    va_list arguments;
    va_start(arguments, f);
    f(arguments);
    va_end(arguments);
  }

  ScratchFolder folder;
  // Needs the folder and so has to be declared after it.
  const std::string path = folder / "log.txt";
};

TEST_F(Logs, AFileTakesOurLinesAndLeavesTheHostItsOutput) {
  const std::string output = printedBy([&] {
    {
      const platform::LogFile old(path);
      print("the run before\n");
    }
    const platform::LogFile first(path);
    domain->error("one\n");
    { const platform::LogFile second(path + "2"); }  // another instance comes and goes
    std::puts("the host's");
    print("two\n");
    EXPECT_THAT(contentOf(path), testing::MatchesRegex("\\[  2\\] ..:..:.. ERR  one\ntwo\n"));
  });
  EXPECT_EQ(output, "the host's\n");
  EXPECT_EQ(contentOf(path + ".last"), "the run before\n");
  EXPECT_EQ(printedBy([] { print("after\n"); }), "after\n");
}

TEST_F(Logs, AFileEndsBeforeItFillsTheDisk) {
  const platform::LogFile log(path);
  // A line has exactly 1,000,000 bytes with its line break, so 60 of them would make 60 MB; the
  // file must stop below 51 MB and say so in its last line.
  const std::string line = std::string(999'999, '.') + "\n";
  for (int i = 0; i < 60; ++i) platform::writeLog(line);
  const std::string content = contentOf(path);
  EXPECT_LT(content.size(), 51'000'000u);
  EXPECT_TRUE(content.ends_with("\nTHE LOG IS FULL AND ENDS HERE\n"));
}

TEST_F(Logs, TheProgramsFileTakesEverything) {
  const auto run = [&] {
    platform::LogFile log(path);
    log.takeOverStandardStreams();
    print("ours\n");
    std::puts("a library's");
    std::fputs("its complaint\n", stderr);
    // _exit() skips the flushing of stdio buffers, so text still waiting in one would be missing
    // from the file. It also ends the process, which is why EXPECT_EXIT runs this in a child.
    _exit(0);  // as in a crash: nothing is flushed
  };
  EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
  EXPECT_EQ(contentOf(path), "ours\na library's\nits complaint\n");
}

TEST_F(Logs, EachLevelHasItsForms) {
  const struct {
    unsigned level;
    // The first two are patterns, the third is plain text. Level 9 has no name, so nothing stands
    // before its text.
    std::string out, err, file;
  } cases[] = {{kLogTrace, "..:..:.. +[0-9]+\\... TRACE ", "", ""},
               {kLogDebug, "..:..:..      ", "..:..:.. SERR ", "     "},
               {kLogPanic, "..:..:.. PANIC  ", "..:..:.. PNK  ", "PNK  "},
               {9, "", "", ""}};
  for (const auto& c : cases) {
    EXPECT_THAT(printedBy([&] { with([&](va_list a) { domain->log(c.level, "n %d", a); }, 5); }),
                testing::MatchesRegex("\\[  2\\] " + c.out + "n 5"));
    testing::internal::CaptureStderr();
    with([&](va_list a) { Logger::logToStdErr(2, c.level, "n %d", a); }, 5);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::MatchesRegex("\\[  2\\] " + c.err + "n 5"));
    char buffer[8];
    with([&](va_list a) { Logger::logToBuffer(buffer, sizeof buffer, c.level, "n %d", a); }, 5);
    // The buffer of 8 takes seven characters and the closing zero, so "PNK  n 5" is cut to "PNK  n
    // ".
    EXPECT_EQ(buffer, (c.file + "n 5").substr(0, 7));
  }
  domain->setLogLevel(kLogDebug);
  EXPECT_THAT(printedBy([&] { domain->debugTS("now\n"); }), testing::MatchesRegex("TIME: .{16} +[0-9.]+\n.* now\n"));
}

TEST_F(Logs, LinesAndBlocksReachAnotherDomain) {
  MemoryManager windowMemory;
  Domain window(windowMemory, kFirstPluginUiDomain);
  domain->connectTo(&window);
  // The sender formats the text once, which turns "%d%%d" into "5%d"; the window must print that
  // without reading it as a format again.
  domain->sendLogMsgToUiDomain(kLogWarn, "%d%%d\n", 5);
  domain->setLogForwardingDomainEid(window.getEntityId());
  domain->logMsgBuffer = "a block\n";
  domain->flushLogBuffer();
  pass();

  const DomainScope inWindow(window);
  Logger* logger = Logger::newLogger(&windowMemory, String::newFromCString(&windowMemory, path));
  // Written before the file is open, this text does not appear in it later.
  logger->logBulk("not open yet\n");
  logger->openLogFile();
  window.setLogger(logger);
  EXPECT_THAT(printedBy([&] { window.handleAllEvents(); }), testing::MatchesRegex("\\[ 60\\] ..:..:.. WARN 5%d\n"));
  with([&](va_list a) { logger->log(kLogError, "%s\n", a); }, "a line");
  EXPECT_EQ(contentOf(path), "a block\nERR  a line\n");
  domain->disconnectFrom(&window);
}

TEST_F(Logs, TheTimingTestReportsOnce) {
  domain->setLogLevel(kLogDebug);
  domain->resetTimer(7);
  const std::string lines = printedBy([&] {
    for (int i = 0; i < 110; ++i) {
      domain->markStartTime();
      domain->markEndTime();
    }
  });
  EXPECT_EQ(std::ranges::count(lines, '\n'), 101);
  EXPECT_THAT(lines, testing::ContainsRegex("TIME TEST END, source: 7 numTimes: 100 minMicros: [^\n]*\n$"));
}

TEST_F(Logs, ATraceStopsWhenItIsFullAndMergesByTime) {
  TraceLog *small = TraceLog::newLog(mm(), kAutoreleased, 3), *all = TraceLog::newLog(mm(), kAutoreleased, 10);
  small->trace(1, 0, kTraceRenderStart, 0);  // not yet
  for (TraceLog* log : {small, all}) log->setState(1000, TraceLog::kRecording);
  // A log of size 3 keeps two items. The third time, 1.5 s, finds it full, stops it and is kept as
  // its end; the fourth changes nothing.
  for (const uint64_t time : {2'501'000u, 1'000'001'000u, 1'500'000'000u, 2'000'000'000u})
    small->trace(time, 7, kTraceDispatchStart, 0);
  EXPECT_EQ(small->getState(), TraceLog::kStopped);
  EXPECT_EQ(small->traceEndTS, 1'500'000'000u);
  all->trace(4'001'000, 2, kTraceOfflineHandlerDone, 0);
  all->copyAllFrom(small);
  // The copied items stand behind the log's own, so they need sorting. Times are printed from the
  // start at 1000 ns: 2,501,000 becomes 2 ms and 500 µs and comes before the item at 4 ms.
  all->sort();
  EXPECT_EQ(printedBy([&] { all->printReport(); }),
            "TRACE LOG (3 items)\n  0.  2.500  7  DS\n  0.  4.  0  2  D-OffCD\n  1.  0.  0  7  DS\nTRACE LOG DONE\n");

  domain->trace(kTraceRenderStart);
  domain->startTrace();
  domain->trace(kTraceRenderDone);
  domain->stopTrace();
  domain->trace(kTraceRenderStart);
  EXPECT_THAT(printedBy([&] { domain->dumpTrace(); }), testing::MatchesRegex("TRACE LOG .1 items.\n.* RD\n.*"));
}

TEST_F(Logs, ADumpShowsNoMoreThanItWasGiven) {
  // The rows hold 16 bytes, so 20 bytes fill two rows, 32 places in all. The unused twelve appear
  // as dots, and the text behind the twentieth byte must not show.
  const std::string dump = printedBy([] { dumpMemory("abcd\1\0\0\0efghijklmnopNOT", 20); });
  EXPECT_THAT(dump,
              testing::MatchesRegex(".* for 20 .32. bytes\n.* 1 .*\\|abcd....efghijkl\\|\n.*\\|mnop\\.{12}\\|\n\n"));
}

}  // namespace
}  // namespace quarlo_base
