#pragma once

class QLineEdit;

// Gives a field our own context menu, which can also clear it.
void give_edit_menu(QLineEdit &edit);
