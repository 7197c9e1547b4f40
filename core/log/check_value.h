/*
 * Numbers the symbols that can stand before a log text, gives their count, and picks the one for a
 * ticked or unticked box.
 */
#pragma once

#include <QString>

// A symbol in front of a log text. The numbers stand in stored logs.
enum class ECheckValue : quint8 {
    // Counting starts at 0 and runs on without gaps. Inserting or moving a name would change the
    // symbols of logs already stored, so new ones go at the end.
    cv_nothing,
    cv_black_square,
    cv_crossmark_button,
    cv_checkmark_button,
    cv_checkmark,
    cv_crossmark,
    cv_white_circle,
    cv_white_square,
    cv_radio_button,
    cv_white_square_button,
    cv_black_square_button,
    cv_checkbox_with_check,
    cv_pencil,
    cv_file_folder,
    cv_memo,
    cv_clipboard,
    cv_cardbox,
    cv_waste_basket,
    cv_gear,
    cv_warning,
    cv_interrogation_mark,
    cv_exclamation_mark,
    cv_pushpin,
    cv_round_pushpin,
    cv_increasing_chart,
    cv_decreasing_chart,
    cv_calendar,
    cv_briefcase,
    cv_package,
    cv_optical_disk,
    cv_film_frame,
    cv_television,
    cv_camera,
    cv_movie_camera,
    cv_speaker,
    cv_microphone,
    cv_headphone,
    cv_radio,
    cv_mobile_phone,
    cv_smiling_face,
    cv_neutral_face,
    cv_frowning_face,
    cv_hundred_point,
    cv_ok_hand,
    cv_thumb_up,
    cv_thumb_down,
    cv_eyes,
    cv_eye
};
// Follows from the last name, now 47 + 1 = 48, and has to be changed when another name comes last.
inline constexpr int check_value_count = int(ECheckValue::cv_eye) + 1;

// Empty for cv_nothing and for numbers without a symbol.
QString check_symbol(ECheckValue value);

// Gives 11 for ticked and 7 for unticked.
constexpr ECheckValue check_box(bool ticked)
{
    return ticked ? ECheckValue::cv_checkbox_with_check : ECheckValue::cv_white_square;
}
