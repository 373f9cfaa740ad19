// The steps of the kernel's start-up, in the order in which they run. Each belongs to the file that
// defines it.
#pragma once

extern "C" {
void init_zolpa();

void g_insert_addons();
int g_insert_projects();
void g_scan_libs();
}
