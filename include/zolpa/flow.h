/* Probes of functions, and flow through vector fields: particle traces, field lines, and objects
 * that drift. */
#ifndef ZOLPA_FLOW_H
#define ZOLPA_FLOW_H

#include "zolpa/flow/fieldlines.h"
#include "zolpa/flow/moving.h"
#include "zolpa/flow/probes.h"
#include "zolpa/flow/traces.h"

#endif
