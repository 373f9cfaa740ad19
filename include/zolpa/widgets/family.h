/* Family lists: objects under small numbers that stay valid while the object is in the list. The
 * list never owns the objects. */
#ifndef ZOLPA_WIDGETS_FAMILY_H
#define ZOLPA_WIDGETS_FAMILY_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

typedef struct FAM_ENTRY FAM_ENTRY;
struct FAM_ENTRY {
    int id;
    FAM_ENTRY *next;     /* the next older one */
    FAM_ENTRY *previous; /* the next newer one */
    void *object;
};

typedef struct FAM {
    int slot_count; /* above every identifier given out since the list was last empty */
    FAM_ENTRY *newest;
    FAM_ENTRY *oldest;
    FAM_ENTRY **slots; /* by identifier; NULL where one is free */
    FAM_ENTRY *cursor;
} FAM;

FAM *g_fam_new(void);
void g_fam_free(FAM *family);

/* Stores the lowest free identifier in *id. Answers 0 when there is no memory. */
int g_fam_add(FAM *family, void *object, int *id);
/* Answers the object, or NULL. */
void *g_fam_remove_id(FAM *family, int id);
/* Removes the newest entry of the object. Answers its identifier, or -1. */
int g_fam_remove_object(FAM *family, const void *object);
void *g_fam_get_object(const FAM *family, int id);

/* These move the cursor, from the newest entry to the oldest and back. NULL is the end. */
void *g_fam_get_first_object(FAM *family);
void *g_fam_get_next_object(FAM *family);
void *g_fam_get_last_object(FAM *family);
void *g_fam_get_prev_object(FAM *family);

/* The number of slots, free ones included. */
int g_fam_get_number_of_entries(const FAM *family);

ZL_END_C
#endif
