// Which machines each area holds, directly or in the areas below it.
#pragma once
#include <QHash>
#include <QStringList>

QHash<QString, QStringList> areaMachines();
