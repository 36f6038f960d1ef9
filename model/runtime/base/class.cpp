#include "model/runtime/base/class.h"

#include <atomic>
#include <unordered_map>

namespace quarlo_base {

[[gnu::tls_model("initial-exec")]] constinit thread_local bool copiedRefsStartEmpty = false;

namespace {
std::unordered_map<uint32_t, ObjectMeta>& metas() {
  static auto& table = *new std::unordered_map<uint32_t, ObjectMeta>;  // a host may end while our threads run
  return table;
}
}  // namespace

void addObjectMetas(std::span<const ObjectMeta> records) {
  for (const ObjectMeta& record : records) metas().insert_or_assign(record.info->typeCode, record);
}

const ObjectMeta* getObjectMeta(uint32_t typeCode) {
  const auto found = metas().find(typeCode);
  if (found != metas().end()) return &found->second;
  logLine(kLogError, "Domain: no object meta for typeCode, tc: %s\n", TypeCodeText(typeCode).text);
  return nullptr;
}

namespace {
// Walks are told apart by the thread that makes them and a count, so that no mark has to be cleared afterwards.
uint64_t nextWalk() {
  static std::atomic<uint64_t> threads{0};
  constinit thread_local uint64_t last = 0;
  if (last == 0) last = (threads.fetch_add(1, std::memory_order_relaxed) + 1) << 40;
  return ++last;
}
}  // namespace

Walk::Walk() : number_(nextWalk()) {}

}  // namespace quarlo_base
