// Lines of the grid with a pattern

uniform vec2 pattern; // its bits, and how many pixels each one stands for
void main()
{
    // GL spreads values evenly over the ground; by this quotient they are so in the picture.
    int bit = int(max(coordinates.x / coordinates.y, 0.0) / pattern.y) & 15;
    if ((int(pattern.x) >> bit & 1) == 0) discard;
    result = color;
}
