/* Private to the sources of this folder. */
#define PI 3.14159265358979323846
