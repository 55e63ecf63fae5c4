layout(location = 0) out vec4 result;
layout(location = 1) out vec4 higherPowers;

void main()
{
    result = higherPowers = vec4(0);
}
