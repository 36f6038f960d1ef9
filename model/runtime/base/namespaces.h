#pragma once

// The engine's namespaces, each seeing the names of those below it.
namespace quarlo_primitive {}
namespace quarlo_base {
using namespace quarlo_primitive;
}
namespace quarlo_event {
using namespace quarlo_base;
}
namespace quarlo_model {
using namespace quarlo_event;
}
namespace quarlo_node {
using namespace quarlo_model;
}
namespace quarlo_module {
using namespace quarlo_node;
}
