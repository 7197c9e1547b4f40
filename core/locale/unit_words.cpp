/*
 * Holds the words and unit signs for sizes, speeds and durations, one row per language, and finds
 * the row for a code. Each list is one text with blanks between its words, and
 * TLocaleDataStrings::word picks one by position: durations run from second to year, sizes from
 * the single unit to peta. A word can therefore contain no blank, and a new row needs all six
 * words in each list. The last field goes between number and sign, so five minutes are "5m" in
 * English and "5 m" in German.
 */
#include "core/locale/unit_words.h"

#include <algorithm>
#include <iterator>

namespace {

// English first, as it stands in for the others.
constexpr TLocaleDataStrings table[] = {
    {u"en", u"s m h d M y", u"second minute hour day month year", u"seconds minutes hours days months years",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s", u""},
    {u"ar", u"ث د س ي ش ع", u"ثانية دقيقة ساعة يوم شهر عام", u"ثوان دقائق ساعات أيام شهور سنوات",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u" "},
    {u"cs", u"s m h d M r", u"sekunda minuta hodina den měsíc rok", u"sekund minut hodin dní měsíců let",
     u"bit kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s", u" "},
    {u"de", u"s m h T M J", u"sekunde minute stunde tag monat jahr",
     u"sekunden minuten stunden tage monate jahre", u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB",
     u"/s", u" "},
    {u"el", u"δ λ ώ η μ χ", u"δευτερόλεπτο λεπτό ώρα μέρα μήνας χρόνος",
     u"δευτερόλεπτα λεπτά ώρες μέρες μήνες χρόνια", u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB",
     u"/s", u" "},
    {u"es", u"s m h d M a", u"segundo minuto hora día mes año", u"segundos minutos horas días meses años",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u""},
    {u"fr", u"s m h j M a", u"seconde minute heure jour mois an",
     u"secondes minutes heures jours mois années", u"bit kbit Mbit Gbit Tbit Pbit", u"o ko Mo Go To Po",
     u"/s", u""},
    {u"he", u"שנ׳ דק׳ שע׳ י׳ ח׳ ש׳", u"שנייה דקה שעה יום חודש שנה", u"שניות דקות שעות ימים חודשים שנים",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B KB MB GB TB PB", u"/s", u" "},
    {u"it", u"s m h g M a", u"secondo minuto ora giorno mese anno", u"secondi minuti ore giorni mesi anni",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u""},
    {u"ja", u"秒 分 時間 日 ヶ月 年", u"秒 分 時間 日 ヶ月 年", u"秒 分 時間 日間 ヶ月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u""},
    {u"ko", u"초 분 시간 일 개월 년", u"초 분 시간 일 개월 년", u"초 분 시간 일 개월 년",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u""},
    {u"nl", u"s m u d M j", u"seconde minuut uur dag maand jaar", u"seconden minuten uren dagen maanden jaar",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s", u" "},
    {u"pl", u"s m h d M r", u"sekunda minuta godzina dzień miesiąc rok",
     u"sekund minut godzin dni miesięcy lat", u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s", u" "},
    {u"pt", u"s m h d M a", u"segundo minuto hora dia mês ano", u"segundos minutos horas dias meses anos",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s", u" "},
    {u"ru", u"с м ч д м г", u"секунда минута час день месяц год", u"секунд минут часов дней месяцев лет",
     u"бит кбит Мбит Гбит Тбит Пбит", u"Б кб Мб Гб Тб Пб", u"/с", u" "},
    {u"zh", u"秒 分 小时 天 个月 年", u"秒 分钟 小时 天 个月 年", u"秒 分钟 个小时 天 个月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u""},
    {u"zh_Hant", u"秒 分 小時 天 個月 年", u"秒 分鐘 小時 天 個月 年", u"秒 分鐘 小時 天 個月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s", u" "},
};

} // namespace

// The result refers to the constant table, so it may be kept for as long as the program runs, as
// TLocaleItem does with words_.
const TLocaleDataStrings &unit_words(QStringView language)
{
    // The code has to match exactly, "zh_Hant" with its underscore and capital; one without a row,
    // such as "da", gets the English row, which must therefore stay first.
    const auto words = std::ranges::find(table, language, &TLocaleDataStrings::language);
    return words == std::end(table) ? table[0] : *words;
}
