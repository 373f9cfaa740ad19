/* Colour bars. */
#ifndef ZOLPA_COLORBAR_H
#define ZOLPA_COLORBAR_H

#endif
