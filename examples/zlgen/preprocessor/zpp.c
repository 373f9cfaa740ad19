/* A substitute for the class preprocessor: zpp FILE.def... -t HEADER -o SOURCE
   The header is the class definitions, one after the other. The source counts them. */
#include <stdio.h>

int main(int argc, char **argv)
{
    int classes = argc - 5;
    if (classes < 0) return 1;
    FILE *header = fopen(argv[argc - 3], "w"), *source = fopen(argv[argc - 1], "w");
    if (!header || !source) return 1;
    for (int i = 1; i <= classes; i++) {
        FILE *definition = fopen(argv[i], "r");
        if (!definition) return 1;
        for (int c; (c = getc(definition)) != EOF;) putc(c, header);
        fclose(definition);
    }
    fprintf(header, "extern const int number_of_classes;\n");
    fprintf(source, "const int number_of_classes = %d;\n", classes);
    return fclose(header) || fclose(source);
}
