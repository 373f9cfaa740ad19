/* A client written in C: classes made at run time, and an object that follows another one. */
#include <stdio.h>
#include <stdlib.h>

#include <zolpa.h>

#define CHECK(condition)                                                                           \
    if (!(condition)) {                                                                            \
        fprintf(stderr, "%s:%d: %s\n", __FILE__, __LINE__, #condition);                            \
        exit(1);                                                                                   \
    }

typedef struct COUNTER {
    INSTANCE_FIELDS
    int count;
} COUNTER;

static int updates;

static void *counter_add(int amount)
{
    COUNTER *self = start_method(2);
    self->count += amount;
    end_method(self);
    return self;
}

static void *counter_value(int *value)
{
    COUNTER *self = start_method(2);
    *value = self->count;
    end_method(self);
    return self;
}

/* A double counter counts everything twice. */
static void *double_counter_add(int amount)
{
    COUNTER *self = start_method(2);
    ZOLPA(self, "^add")(amount);
    ZOLPA(self, "^add")(amount);
    end_method(self);
    return self;
}

/* The update method of a counter that shows the negative of the one it is attached to. */
static void *counter_mirror(void)
{
    COUNTER *self = start_method(2);
    COUNTER *original = ZOLPA(self, "get-ingr")("mirror");
    if (original) self->count = -original->count;
    updates++;
    end_method(self);
    return original ? self : NULL;
}

int main(void)
{
    int value = 0;
    G_LIST *methods = get_method_list(G_List); /* the first call to the library */
    CHECK(g_list_count_entries(methods) > 10);
    ZOLPA(methods, "delete")();

    CLASS *Counter = ZOLPA(Root, "new-class")("Counter", (int)sizeof(COUNTER));
    CHECK(ZOLPA(Counter, "add-method")("add", counter_add));
    CHECK(ZOLPA(Counter, "add-method")("value -o", counter_value));
    CHECK(ZOLPA(Counter, "add-method")("mirror", counter_mirror));
    INSTANCE *lists = G_List->first_instance; /* the library's own */
    CLASS *DoubleCounter = ZOLPA(Counter, "new-class")("DoubleCounter", (int)sizeof(COUNTER));
    CHECK(ZOLPA(DoubleCounter, "add-method")("add", double_counter_add));

    COUNTER *original = ZOLPA(DoubleCounter, "new-instance")("original");
    COUNTER *mirror = ZOLPA(Counter, "new-instance")("mirror");
    CHECK(ZOLPA(original, "attach")("mirror", mirror, "mirror") == original);
    ZOLPA(mirror, "value")(&value);
    CHECK(updates == 1);

    /* However often the original changes, its mirror is brought up to date once, when it is used.
     */
    ZOLPA(original, "add")(3);
    ZOLPA(original, "add")(4);
    CHECK(updates == 1);
    ZOLPA(mirror, "value")(&value);
    CHECK(updates == 2 && value == -14);
    ZOLPA(mirror, "value")(&value);
    CHECK(updates == 2);

    /* The mirror belongs to the original and goes with it, without a last update. */
    ZOLPA(original, "add")(1);
    ZOLPA(original, "delete")();
    CHECK(updates == 2);
    CHECK(!Counter->first_instance && !DoubleCounter->first_instance);
    CHECK(G_List->first_instance == lists);
    ZOLPA(DoubleCounter, "delete")();
    ZOLPA(Counter, "delete")();
    CHECK(!ZOLPA(Root, "find-method")("mirror"));
    return 0;
}
