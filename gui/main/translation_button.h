#pragma once

class SideBar;
class TAppSettings;
class TTranslationEngine;

// For translators: loads the translation in use again. It shows while a translator ID is set.
void add_translation_button(SideBar &side_bar, TTranslationEngine &languages, TAppSettings &settings);
