// Message catalogues: language, defaults, parameters.
#include "../Sandbox.h"
#include "system/QRTMsgCatalog.h"

namespace {

// Writes two small message files into a sandbox and checks how a catalogue finds, unescapes and
// completes their texts. The constructor sets the data path, the French locale and the files
// before a test body loads anything, so the tests share one starting point.
struct Messages : testing::Test
{
    Messages()
    {
        box.Set("QRTDataPath", box.folder);
        box.Set("LC_ALL", "fr_FR.UTF-8");
        box.Write("messages/fr/Probe.txt", "# key = comment\nHello = Bonjour\nEmpty =\n"
                                           "Lines = un\\ndeux = 2\nOrder = {2} de {1} {x} {\n");
        box.Write("messages/Plain.txt", "Hello = Hello\r\n");
    }
    static std::string Text(const QRTUnicodeString& text) { return text.ConvertToString().ConvertToChar(); }

    Sandbox box;
};

} // namespace

TEST_F(Messages, ComeInTheLanguageOfTheLocaleElseAsTheyAre)
{
    QRTMsgCatalog catalog;
    ASSERT_EQ(catalog.Load("Probe"), S_OK);
    EXPECT_EQ(Text(catalog.GetMessage("Hello")), "Bonjour");
    EXPECT_EQ(Text(catalog.GetMessage("Lines")), "un\ndeux = 2");
    EXPECT_EQ(Text(QRTMsgCatalog::BuildMessage("Plain", "Hello")), "Hello");
    // The failed load also drops the messages of the earlier one, as the next check shows.
    EXPECT_EQ(catalog.Load("../Probe"), E_FAIL);
    EXPECT_FALSE(catalog.HasMessage("Hello"));
}

TEST_F(Messages, FallBackToTheDefaultThenToTheKey)
{
    QRTMsgCatalog catalog;
    catalog.Load("Probe");
    // An entry without text counts as missing, and so does the name in a comment line.
    for (const char* key : {"Empty", "Unheard", "# key"}) {
        EXPECT_FALSE(catalog.HasMessage(key)) << key;
        EXPECT_EQ(Text(catalog.GetMessage(key, "default")), "default");
        EXPECT_EQ(Text(catalog.GetMessage(key, "")), "");
        EXPECT_EQ(Text(catalog.GetMessage(key)), key);
    }
}

TEST_F(Messages, TakeParametersWhereTheTextWantsThem)
{
    QRTMsgCatalog catalog;
    catalog.Load("Probe");
    EXPECT_EQ(catalog.GetParameterCount("Order"), 2);
    const QRTUnicodeString parameters[] = {"{2}", "b"};
    // Parameters go in during a single pass: {1} becomes the text "{2}", which is not replaced
    // again by "b".
    EXPECT_EQ(Text(QRTMsgCatalog::BuildMessage("Probe", "Order", parameters, 2)), "b de {2} {x} {");
    EXPECT_EQ(Text(QRTMsgCatalog::BuildMessage("Probe", "Order", parameters, 1)), " de {2} {x} {");
    EXPECT_EQ(Text(QRTMsgCatalog::BuildMessage("None", "Key", parameters, 2, "<{1}>")), "<{2}>");
}
