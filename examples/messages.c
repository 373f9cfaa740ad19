/* Classes and messages at work: a program makes a class at run time, gives it methods, and sends
 * messages to its objects. */
#include <stdio.h>

#include <zolpa.h>

typedef struct COUNTER {
    INSTANCE_FIELDS
    int count;
} COUNTER;

static void *counter_add(int amount)
{
    COUNTER *self = start_method(2);
    if (self) self->count += amount;
    end_method(self);
    return self;
}

static void *counter_print(void)
{
    COUNTER *self = start_method(2);
    if (self) printf("%s counts %d\n", self->name, self->count);
    end_method(self);
    return self;
}

/* A subclass answers the message in its own way and passes it on to its superclass with '^'. */
static void *loud_counter_print(void)
{
    COUNTER *self = start_method(2);
    printf("ATTENTION: ");
    ZOLPA(self, "^print")();
    end_method(self);
    return self;
}

int main(void)
{
    CLASS *Counter = ZOLPA(Root, "new-class")("Counter", (int)sizeof(COUNTER));
    ZOLPA(Counter, "add-method")("add", counter_add);
    ZOLPA(Counter, "add-method")("print", counter_print);
    CLASS *LoudCounter = ZOLPA(Counter, "new-class")("LoudCounter", (int)sizeof(COUNTER));
    ZOLPA(LoudCounter, "add-method")("print", loud_counter_print);

    COUNTER *sheep = ZOLPA(Counter, "new-instance")("sheep");
    COUNTER *wolves = ZOLPA(LoudCounter, "new-instance")("wolves");
    ZOLPA(sheep, "add")(40);
    ZOLPA(sheep, "add")(2);
    ZOLPA(wolves, "add")(1);
    ZOLPA(sheep, "print")();
    ZOLPA(wolves, "print")();

    printf("A message that nobody answers is reported and gives NULL:\n");
    fflush(stdout);
    if (!ZOLPA(sheep, "shear")()) printf("no wool\n");

    ZOLPA(sheep, "delete")();
    ZOLPA(wolves, "delete")();
    ZOLPA(LoudCounter, "delete")();
    ZOLPA(Counter, "delete")();
    return 0;
}
