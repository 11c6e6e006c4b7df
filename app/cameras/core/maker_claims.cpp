#include "cameras/core/maker_claims.h"

#include "base/problem.h"

void MakerClaims::claim(const QString &maker, const QString &road) {
    static const QHash<QString, QString> names{{"Sony", "索尼"}, {"Nikon", "尼康"}, {"Fujifilm", "富士"}};
    const QString &holder = roads_[maker];
    if (!holder.isEmpty() && holder != road)
        throw Problem(names.value(maker, maker) + "相机已由另一个连接通道使用，请先断开该通道再切换", "MAKER_CLAIMED",
                      holder);
    roads_[maker] = road;
}

void MakerClaims::release(const QString &maker, const QString &road) {
    if (roads_.value(maker) == road) roads_.remove(maker);
}
