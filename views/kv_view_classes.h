#pragma once

// Makes our views known to interface files, with the size that each has when the file gives none. Once, at the start.
void addKVViewClasses();
