/* A file of a client that doesn't include our header, and has variables named like the library's.
 */
double Input = 1.5, g_time = 2.5;
int Root, G_List;
