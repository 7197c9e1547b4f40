#include "core/locale/unit_words.h"

#include <algorithm>
#include <iterator>

namespace {

// English first, as it stands in for the others.
constexpr TLocaleDataStrings table[] = {
    {u"en", u"smhdMy", u"second minute hour day month year", u"seconds minutes hours days months years",
     u"b kb mb gb tb pb", u"B kB mB gB tB pB", u"/s"},
    {u"ar", u"ثدسيشع", u"ثانية دقيقة ساعة يوم شهر عام", u"ثوان دقائق ساعات ايام شهور سنوات",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"cs", u"smhdMr", u"sekunda minuta hodina den měsíc rok", u"sekund minut hodin dní měsíců let",
     u"bit kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s"},
    {u"de", u"zmstMj", u"sekunde minute stunde tag monat jahr", u"sekunden minuten stunden tage monate jahre",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"el", u"δλώμμχ", u"δευτερόλεπτο λεπτό ώρα μέρα μήνα χρόνος",
     u"δευτερόλεπτα λεπτά ώρες μέρες μήνες χρόνια", u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB",
     u"/s"},
    {u"es", u"smhdMa", u"segundo minuto hora día mes año", u"segundos minutos horas dias meses años",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"fr", u"smhjMa", u"seconde minute heure jour mois an", u"secondes minutes heures jours mois années",
     u"bit kbit Mbit Gbit Tbit Pbit", u"o ko Mo Go To Po", u"/s"},
    {u"he", u"הדשיחש", u"השני דקה שעה יום חודש שנה", u"שניות דקות שעות ימים חודשים שנים",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B KB MB GB TB PB", u"/s"},
    {u"it", u"smogMa", u"secondo minuto ora giorno mese anno", u"secondi minuti ore giorni mesi anni",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"ja", u"秒分時日ヶ年", u"秒 分 時間 日 ヶ月 年", u"秒 分 時間 日間 ヶ月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"ko", u"초분시일개년", u"초 분 시간 일 개월 년", u"초 분 시간 일 개월 년",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB mB gB tB pB", u"/s"},
    {u"nl", u"smudMj", u"seconde minuut uur dag maand jaar", u"seconden minuten uren dagen maanden jaar",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s"},
    {u"pl", u"smgdMr", u"sekunda minuta godzina dzień miesiąc rok", u"sekund minut godzin dni miesięcy lat",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s"},
    {u"pt", u"smhdMa", u"segundo minuto hora dia mês ano", u"segundos minutos horas dias meses anos",
     u"b kb Mb Gb Tb Pb", u"B kB MB GB TB PB", u"/s"},
    {u"ru", u"смчдмг", u"секунда минута час день месяц год", u"секунд минут часов дней месяцев лет",
     u"бит кбит Мбит Гбит Тбит Пбит", u"Б кб Мб Гб Тб Пб", u"/с"},
    {u"zh", u"秒分小天个年", u"秒 分钟 小时 天 个月 年", u"秒 分钟 个小时 天 个月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
    {u"zh_Hant", u"秒分小天個年", u"秒 分鐘 小時 天 個月 年", u"秒 分鐘 小時 天 個月 年",
     u"bit kbit Mbit Gbit Tbit Pbit", u"B kB MB GB TB PB", u"/s"},
};

} // namespace

const TLocaleDataStrings &unit_words(QStringView language)
{
    const auto words = std::find_if(std::begin(table), std::end(table),
                                    [&](const TLocaleDataStrings &row) { return row.language == language; });
    return words == std::end(table) ? table[0] : *words;
}
